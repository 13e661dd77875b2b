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

 protected:
  bool Execute() override;
  void GetNextActionSource(TKQNextActionSourceState state, TKQNextAction& next) override;

 private:
  bool FBuildResult = false;
};

}  // namespace Tarvo
