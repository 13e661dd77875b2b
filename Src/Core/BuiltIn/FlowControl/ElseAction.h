#pragma once

#include "BuiltIn/FlowControl/Decision.h"

namespace Tarvo {

// Runs its children when the nearest decision before it was False. At the end of a Switch, it runs them when
// no Case has matched.
class TKQElseAction : public TDecision<TKQFlowControlAction> {
 public:
  static void Describe(TClass<TKQElseAction, TKQFlowControlAction>& c);

  TKQActionType GetActionType() const override { return TKQActionType::atElseAction; }

 protected:
  bool Execute() override;
};

}  // namespace Tarvo
