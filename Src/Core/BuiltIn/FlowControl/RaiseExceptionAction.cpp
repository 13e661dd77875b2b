#include "BuiltIn/FlowControl/RaiseExceptionAction.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQRaiseExceptionAction::Describe(TClass<TKQRaiseExceptionAction, TKQFlowControlAction>& c) {
  c.StoredAs("action.raise").Title("Raise Exception");
  c.Property("ExceptionMessage", &TKQRaiseExceptionAction::FExceptionMessage);
}

QString TKQRaiseExceptionAction::GetFormattedDescription() const {
  return Format(u"%s [%s]", GetActionName(), FExceptionMessage);
}

void TKQRaiseExceptionAction::GetPropertyAlias(TStringList& aliases) const {
  TKQFlowControlAction::GetPropertyAlias(aliases);
  aliases.push_back(u"ExceptionMessage=Exception Message"_s);
}

void TKQRaiseExceptionAction::GetPropertyHelp(TStringList& help) const {
  TKQFlowControlAction::GetPropertyHelp(help);
  help.push_back(u"ExceptionMessage=A message to store in the log when the action runs"_s);
}

bool TKQRaiseExceptionAction::Execute() {
  QString message;
  if (TryExpandExpression(u"ExceptionMessage"_s, FExceptionMessage, message, false) && !message.isEmpty())
    LogError(SafeExpandExpression(FExceptionMessage, false));
  return false;
}

}  // namespace Tarvo
