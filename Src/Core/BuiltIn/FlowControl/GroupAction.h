#pragma once

#include "Actions/Base.h"
#include "Actions/Facets.h"
#include "Variables/Interfaces.h"

namespace Tarvo {

// Holds actions together, and variables that only they see. These begin anew whenever the group runs.
class TGroupAction : public TKQAction, public IOwnsVariableNamespace, public IActionSearchInternals {
 public:
  static void Describe(TClass<TGroupAction, TKQAction>& c);
  TGroupAction();

  void GetChildren(const TSerializeChildProc& proc) const override;
  bool AddChildObject(const std::shared_ptr<TSerializableObject>& child) override;

  std::shared_ptr<TVariableNamespace> GetVariableNameSpace() const override { return FVariables; }
  void UpdateNamespaceParent() override;
  TStringList GetDefinedVariables() const override;
  void ResetLocalVariables(bool forRun) override;

  void DoInternalSearch(const TTest& test, const TRegister& found) const override;
  void DoInternalReplace(const QString& propertyName, const QString& oldText, const QString& newText,
                         bool ignoreCase) override;

 protected:
  bool Execute() override { return true; }
  void HandleParentChanged() override { UpdateNamespaceParent(); }

 private:
  const std::shared_ptr<TVariableNamespace> FVariables;
};

}  // namespace Tarvo
