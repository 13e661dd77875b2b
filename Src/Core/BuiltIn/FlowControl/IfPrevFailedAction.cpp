#include "BuiltIn/FlowControl/IfPrevFailedAction.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQIfPrevFailedAction::Describe(TClass<TKQIfPrevFailedAction, TKQFlowControlAction>& c) {
  c.StoredAs("action.if.prevfailed")
      .Title("If Prev Action Failed")
      .Help("Runs the actions in it if the action before it has failed, but its failure was ignored.")
      .HelpPage("PrevActionFailed.html", 3050);
}

bool TKQIfPrevFailedAction::Execute() {
  const auto previous = GetPrevBlockSibling(*this);
  if (!previous) throw EFailAction(u"Error : Action has no Previous Sibling!"_s);
  const TKQActionStatus status = previous->GetActionStatus();
  const bool hasFailed = status == TKQActionStatus::bsError || status == TKQActionStatus::bsErrorIgnored;
  LogSuccess(hasFailed ? u"Previous action failed, child actions will be run"_s
                       : u"Previous action succeeded, child actions will not be run"_s);
  return Decide(hasFailed);
}

}  // namespace Tarvo
