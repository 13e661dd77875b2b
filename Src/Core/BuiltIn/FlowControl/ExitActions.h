// Actions that end work early. The engine knows them by their type, and takes them through the Finally blocks
// on the way out.
#pragma once

#include "Actions/FlowControlBase.h"

namespace Tarvo {

// Ends the action list that runs it, with success.
class TKQExitActionListAction : public TKQAction {
 public:
  static void Describe(TClass<TKQExitActionListAction, TKQAction>& c);

  TKQActionType GetActionType() const override { return TKQActionType::atExitActionListAction; }
  int GetHelpTopicID() const override { return 3040; }
  QString GetQuickHelpFilename() const override { return u"ExitActionList.html"_s; }

 protected:
  bool Execute() override;
  void GetNextActionSource(TKQNextActionSourceState state, TKQNextAction& next) override;
};

// Ends the whole run, as a success or as a failure.
class TKQStopBuildAction : public TKQFlowControlAction {
 public:
  static void Describe(TClass<TKQStopBuildAction, TKQFlowControlAction>& c);

  TKQActionType GetActionType() const override { return TKQActionType::atStopAction; }
  bool GetIsErrorFatal() const override { return false; }
  QString GetFormattedDescription() const override;
  int GetHelpTopicID() const override { return 2910; }
  QString GetQuickHelpFilename() const override { return u"StopBuild.html"_s; }
  void GetPropertyAlias(TStringList& aliases) const override;
  void GetPropertyHelp(TStringList& help) const override;

 protected:
  bool Execute() override;
  void GetNextActionSource(TKQNextActionSourceState state, TKQNextAction& next) override;

 private:
  bool FBuildResult = false;
};

}  // namespace Tarvo
