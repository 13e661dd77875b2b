#include "BuiltIn/FlowControl/ExitLoopAction.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TExitLoopAction::Describe(TClass<TExitLoopAction, TKQAction>& c) {
  c.StoredAs("action.loop.exit").Title("Exit Loop").Help("Ends the loop around it.");
}

std::shared_ptr<TKQAction> TExitLoopAction::GetLoopAction() const {
  for (auto parent = GetParent(); parent; parent = parent->GetParent()) {
    const auto* const loop = dynamic_cast<const IKQIteratorAction*>(parent.get());
    if (loop && loop->IsLoopAction()) return parent;
  }
  return nullptr;
}

bool TExitLoopAction::Execute() {
  if (!GetLoopAction())
    throw EFailAction(u"No loop found.. the Exit Loop action must be inside a loop or iterator."_s);
  return true;
}

// The loop hears nothing of it yet. There may be a Finally on the way out, where a failure can lead back into
// the loop, which then goes on. The engine resets it when it has been left.
std::shared_ptr<TKQAction> TExitLoopAction::GetNextAction(const std::shared_ptr<IKQActionContext>& context,
                                                          TKQAction& action) {
  const auto loop = GetActionStatus() == TKQActionStatus::bsCompleted ? GetLoopAction() : nullptr;
  return loop ? loop->GetParent()->GetNextAction(context, *loop) : TKQAction::GetNextAction(context, action);
}

}  // namespace Tarvo
