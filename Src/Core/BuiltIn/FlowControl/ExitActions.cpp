#include "BuiltIn/FlowControl/ExitActions.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQExitActionListAction::Describe(TClass<TKQExitActionListAction, TKQAction>& c) {
  c.StoredAs("action.actionlist.exit")
      .Title("Exit Action List")
      .Help("Ends the current action list; the run goes on behind the action that has called the list.")
      .HelpPage("ExitActionList.html", 3040);
}

bool TKQExitActionListAction::Execute() {
  LogSuccess(u"Current Action List exited"_s);
  return true;
}

void TKQExitActionListAction::GetNextActionSource(TKQNextActionSourceState, TKQNextAction& next) {
  next = TKQNextAction::naNone;
}

void TKQStopBuildAction::Describe(TClass<TKQStopBuildAction, TKQFlowControlAction>& c) {
  c.StoredAs("action.build.stop")
      .Title("Stop Run")
      .Help(
          "Ends the whole run. In an ASync Action Group, the others go on until its own branch has ended. A "
          "failure then stops them, but for each Finally. A success lets them end the action that they are "
          "at, with the retries and the Catch of what has failed, but for While Loops and what repeats 100 "
          "times or more.")
      .HelpPage("StopBuild.html", 2910);
  c.Property("BuildResult", &TKQStopBuildAction::FBuildResult)
      .Default(false)
      .Caption("Run Result")
      .Help("Sets the result of the action so you can control if the build should stop in error or success");
}

QString TKQStopBuildAction::GetFormattedDescription() const {
  return GetActionName() + (FBuildResult ? u" [Success]"_s : u" [Failure]"_s);
}

bool TKQStopBuildAction::Execute() {
  SendMessage(u"Run Stopped"_s, FBuildResult ? TStatusTag::Success : TStatusTag::Error);
  return FBuildResult;
}

void TKQStopBuildAction::GetNextActionSource(TKQNextActionSourceState, TKQNextAction& next) {
  next = TKQNextAction::naNone;
}

}  // namespace Tarvo
