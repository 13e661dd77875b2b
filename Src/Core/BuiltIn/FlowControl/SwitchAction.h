#pragma once

#include "BuiltIn/FlowControl/Decision.h"

namespace Tarvo {

// Runs the children of the first Case that matches its value, or those of an Else at the end:
//
//   Switch [%COLOUR%]
//     Case [red]
//     Case [green]
//     Else
class TKQSwitchAction : public TKQFlowControlAction, public IKQSwitchAction {
 public:
  static void Describe(TClass<TKQSwitchAction, TKQFlowControlAction>& c);

  TKQActionType GetActionType() const override { return TKQActionType::atSwitchAction; }
  bool GetIsErrorFatal() const override { return false; }
  QString GetFormattedDescription() const override;

  bool TestValue(const QString& value, bool useRegex) override;
  bool CaseFound() const override { return FCaseFound; }

 protected:
  bool Execute() override;

 private:
  QString FSwitchValue;
  bool FAllowBlankValue = false;

  QString FExpandedValue;
  bool FCaseFound = false;
};

class TKQCaseAction : public TDecision<TKQFlowControlAction> {
 public:
  static void Describe(TClass<TKQCaseAction, TKQFlowControlAction>& c);
  TKQCaseAction() { SetExpandActionLogTitle(false); }

  TKQActionType GetActionType() const override { return TKQActionType::atCaseAction; }
  QString GetFormattedDescription() const override;

 protected:
  bool Execute() override;
  void GetNextActionSource(TKQNextActionSourceState state, TKQNextAction& next) override;

 private:
  bool Matches();

  QString FCaseValue;
  bool FUseRegex = false;
};

}  // namespace Tarvo
