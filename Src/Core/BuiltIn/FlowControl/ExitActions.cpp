#include "BuiltIn/FlowControl/ExitActions.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQExitActionListAction::Describe(TClass<TKQExitActionListAction, TKQAction>& c) {
  c.StoredAs("action.actionlist.exit").Title("Exit Action List");
}

bool TKQExitActionListAction::Execute() {
  LogSuccess(u"Current Action List exited"_s);
  return true;
}

void TKQExitActionListAction::GetNextActionSource(TKQNextActionSourceState, TKQNextAction& next) {
  next = TKQNextAction::naNone;
}

void TKQStopBuildAction::Describe(TClass<TKQStopBuildAction, TKQFlowControlAction>& c) {
  c.StoredAs("action.build.stop").Title("Stop Run");
  c.Property("BuildResult", &TKQStopBuildAction::FBuildResult).Default(false);
}

QString TKQStopBuildAction::GetFormattedDescription() const {
  return GetActionName() + (FBuildResult ? u" [Success]"_s : u" [Failure]"_s);
}

void TKQStopBuildAction::GetPropertyAlias(TStringList& aliases) const {
  TKQFlowControlAction::GetPropertyAlias(aliases);
  aliases.push_back(u"BuildResult=Run Result"_s);
}

void TKQStopBuildAction::GetPropertyHelp(TStringList& help) const {
  TKQFlowControlAction::GetPropertyHelp(help);
  help.push_back(
      u"BuildResult=Sets the result of the action so you can control if the build should stop in error or "
      "success"_s);
}

bool TKQStopBuildAction::Execute() {
  SendMessage(u"Run Stopped"_s, FBuildResult ? TStatusTag::Success : TStatusTag::Error);
  return FBuildResult;
}

void TKQStopBuildAction::GetNextActionSource(TKQNextActionSourceState, TKQNextAction& next) {
  next = TKQNextAction::naNone;
}

}  // namespace Tarvo
