#include "Actions/Root.h"

#include "Utils/Objects/ClassTable.h"
#include "Variables/Namespace.h"

namespace Tarvo {

namespace {

void RelinkNamespaces(TKQAction& action) {
  if (auto* const owner = dynamic_cast<IOwnsVariableNamespace*>(&action)) owner->UpdateNamespaceParent();
  for (const auto& child : action.GetChildActions()) RelinkNamespaces(*child);
}

}  // namespace

void TRootAction::Describe(TClass<TRootAction, TKQAction>& c) {
  c.StoredAs("rootaction").Help("Holds the actions of a list.").FormerClass("TKQAction");
}

void TRootAction::SetVariableNameSpace(const std::shared_ptr<TVariableNamespace>& value) {
  FVariableNamespace = value;
  if (value) RelinkNamespaces(*this);
}

std::shared_ptr<TVariableNamespace> TRootAction::GetVariableNameSpace() const {
  const auto variables = FVariableNamespace.lock();
  return variables ? variables : TKQAction::GetVariableNameSpace();
}

}  // namespace Tarvo
