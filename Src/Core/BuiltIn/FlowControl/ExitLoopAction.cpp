#include "BuiltIn/FlowControl/ExitLoopAction.h"

#include "Utils/ClassTable.h"

namespace Tarvo {

void TExitLoopAction::Describe(TClass<TExitLoopAction, TKQAction>& c) {
  c.StoredAs("action.loop.exit").Title("Exit Loop");
}

std::shared_ptr<TKQAction> TExitLoopAction::GetLoopAction() const {
  for (auto parent = GetParent(); parent; parent = parent->GetParent()) {
    const auto* const loop = dynamic_cast<const IKQIteratorAction*>(parent.get());
    if (loop && loop->IsLoopAction()) return parent;
  }
  return nullptr;
}

bool TExitLoopAction::Execute() {
  const auto loop = GetLoopAction();
  if (!loop) throw EFailAction(u"No loop found.. the Exit Loop action must be inside a loop or iterator."_s);
  dynamic_cast<IKQIteratorAction&>(*loop).ExitLoop();
  return true;
}

// The loop itself is not asked. It has not been left yet: there may be a Finally on the way out, where a
// failure can lead back into it.
std::shared_ptr<TKQAction> TExitLoopAction::GetNextAction(const std::shared_ptr<IKQActionContext>& context,
                                                          TKQAction& action) {
  const auto loop = GetActionStatus() == TKQActionStatus::bsCompleted ? GetLoopAction() : nullptr;
  return loop ? loop->GetParent()->GetNextAction(context, *loop) : TKQAction::GetNextAction(context, action);
}

}  // namespace Tarvo
