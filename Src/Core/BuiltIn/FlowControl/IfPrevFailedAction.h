#pragma once

#include "BuiltIn/FlowControl/Decision.h"

namespace Tarvo {

// Runs its children when the action before it has failed, which that one ignores.
class TKQIfPrevFailedAction : public TDecision<TKQFlowControlAction> {
 public:
  static void Describe(TClass<TKQIfPrevFailedAction, TKQFlowControlAction>& c);

  TKQActionType GetActionType() const override { return TKQActionType::atIfThenAction; }

 protected:
  bool Execute() override;
};

}  // namespace Tarvo
