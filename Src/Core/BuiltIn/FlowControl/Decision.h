#pragma once

#include "Actions/Facets.h"
#include "Actions/FlowControlBase.h"

namespace Tarvo {

// Decides whether its children run; an Else behind it asks for the outcome. Until it has decided, also when
// its condition skips it, the outcome is False.
template <std::derived_from<TKQAction> TBase>
class TDecision : public TBase, public IDecisionAction {
 public:
  bool TestResult() const override { return FResult; }

  void ResetBuildStatus() override {
    TBase::ResetBuildStatus();
    FResult = false;
  }
  void SetActionStatus(TKQActionStatus status) override {
    if (status == TKQActionStatus::bsReady) FResult = false;  // every start begins with it
    TBase::SetActionStatus(status);
  }

 protected:
  // The last thing that Execute does. An earlier attempt may have decided otherwise.
  bool Decide(bool result) {
    FResult = result;
    SetActionStatus(result ? TKQActionStatus::bsRunning : TKQActionStatus::bsCompletedSkipped);
    return true;
  }

  void AfterExecute(bool result) override {
    TBase::AfterExecute(result);
    FResult = FResult && result;
  }

  // Asks for the outcome, too: an output monitor can make a success of an attempt that has failed before it
  // could decide. The children do not run then.
  void GetNextActionSource(TKQNextActionSourceState state, TKQNextAction& next) override {
    if (state == TKQNextActionSourceState::nsBeforeChildren && !FResult)
      next = TKQNextAction::naDelegateToParent;
  }

 private:
  bool FResult = false;
};

}  // namespace Tarvo
