#pragma once

#include "Variables/Namespace.h"

namespace Tarvo {

// The variables as scripts see them, as "ORVariables" and under other names: each variable is a property,
// beside the methods GetVariable(name), GetVariableByIndex(index) and GetCount. The last two list the names
// of the variables up to the project's. Used by the thread that runs the script.
class TKQVariablesScriptObject : public IDispatch {
 public:
  // The namespace of the action whose script runs; without one, there are no variables.
  void SetVariableNamespace(const std::shared_ptr<TVariableNamespace>& value) { FNamespace = value; }

  TMemberKind FindMember(QStringView name) const override;
  TVariant Invoke(QStringView name, std::span<TVariant> arguments) override;
  void Put(QStringView name, std::span<TVariant> arguments) override;
  std::vector<QString> GetMemberNames() const override;

 private:
  std::vector<QString> GetVariableNames() const;
  std::shared_ptr<IVariable> GetVariable(QStringView name) const;

  std::weak_ptr<TVariableNamespace> FNamespace;
};

}  // namespace Tarvo
