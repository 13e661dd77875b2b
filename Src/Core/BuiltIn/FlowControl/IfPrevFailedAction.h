#pragma once

#include "BuiltIn/FlowControl/Decision.h"

namespace Tarvo {

// Runs its children when the action before it has failed. That one has to ignore its failure, or the run
// would not get here.
class TKQIfPrevFailedAction : public TDecision<TKQFlowControlAction> {
 public:
  static void Describe(TClass<TKQIfPrevFailedAction, TKQFlowControlAction>& c);

  TKQActionType GetActionType() const override { return TKQActionType::atIfThenAction; }

 protected:
  bool Execute() override;
};

}  // namespace Tarvo
