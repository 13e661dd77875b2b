#pragma once

#include "Actions/Base.h"

namespace Tarvo {

enum class TAppendSeparator { sepNone, sepCRLF, sepTab };

// Adds text to the end of a variable's value. The separator only stands between two texts.
class TAppendToVariableAction : public TKQAction {
 public:
  static void Describe(TClass<TAppendToVariableAction, TKQAction>& c);

  QString GetFormattedDescription() const override;
  void Loaded() override;

 protected:
  bool Execute() override;
  bool Validate(TKQActionValidationError& errors) override;

 private:
  bool IsSecret() const;

  QString FNewValue, FVariableName;
  TAppendSeparator FSeparator = TAppendSeparator::sepNone;
  bool FExpandVariables = true;
  bool FSeparateWithCRLF = false, FSeparateWithTAB = false;  // the separator of older projects
};

}  // namespace Tarvo
