#include "BuiltIn/FlowControl/RaiseExceptionAction.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQRaiseExceptionAction::Describe(TClass<TKQRaiseExceptionAction, TKQFlowControlAction>& c) {
  c.StoredAs("action.raise")
      .Title("Raise Exception")
      .Help("Fails, with a message of your own.")
      .HelpPage("RaiseException.html", 3190);
  c.Property("ExceptionMessage", &TKQRaiseExceptionAction::FExceptionMessage)
      .Caption("Exception Message")
      .Help("A message to store in the log when the action runs");
}

QString TKQRaiseExceptionAction::GetFormattedDescription() const {
  return Format(u"%s [%s]", GetActionName(), FExceptionMessage);
}

bool TKQRaiseExceptionAction::Execute() {
  if (!ExpandOrFail(u"ExceptionMessage"_s, FExceptionMessage).isEmpty())
    LogError(SafeExpandExpression(FExceptionMessage, false));
  return false;
}

}  // namespace Tarvo
