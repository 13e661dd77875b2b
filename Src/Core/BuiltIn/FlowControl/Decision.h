#pragma once

#include <algorithm>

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
    if (!result && HasElseWithoutIf())
      this->LogWarning(u"The Else is left out, too: it has to stand behind this action, not in it"_s);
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
  // Such an Else fails, but only where the outcome lets it run.
  bool HasElseWithoutIf() const {
    const auto& children = this->GetChildActions();
    const auto first = std::ranges::find_if(children, [](const auto& child) {
      const TKQActionType type = child->GetActionType();
      return child->GetEnabled() &&
             (type == TKQActionType::atIfThenAction || type == TKQActionType::atElseAction);
    });
    return first != children.end() && (*first)->GetActionType() == TKQActionType::atElseAction;
  }

  bool FResult = false;
};

}  // namespace Tarvo
