#pragma once

#include "Actions/Base.h"
#include "Variables/Types.h"

namespace Tarvo {

class IVariable;

// Creates a variable of the project while the project runs. One that is there already can get a new default
// value and new options.
class TKQDefineVariableAction : public TKQAction {
 public:
  static void Describe(TClass<TKQDefineVariableAction, TKQAction>& c);

  QString GetFormattedDescription() const override;

 protected:
  bool Execute() override;

 private:
  bool IsSecret() const;
  void AddVariableToProject(const QString& name, const TMarkedText& defaultValue);
  void AddVariable(TVariableNamespace& variables, const QString& name, const TMarkedText& defaultValue);
  void SetDefaultValue(TVariableNamespace& variables, IVariable& variable, const TMarkedText& defaultValue);
  void SetOptions(IVariable& variable);

  QString FKQVariable, FDefaultValue, FFormatString;
  TVariableType FBasicType = TVariableType::btVariant;
  bool FEnvironmentVariable = false, FMacro = false, FPersistent = false;
  bool FFailIfAlreadyDefined = false, FSetDefaultIfUndefined = true, FSetOptionsIfDefined = false;
  bool FExpandExpressionBeforeSetting = false;
};

}  // namespace Tarvo
