#pragma once

#include "BuiltIn/FlowControl/Decision.h"

namespace Tarvo {

// Runs its children when the action before it has failed, which that one ignores.
class TKQIfPrevFailedAction : public TDecision<TKQFlowControlAction> {
 public:
  static void Describe(TClass<TKQIfPrevFailedAction, TKQFlowControlAction>& c);

  TKQActionType GetActionType() const override { return TKQActionType::atIfThenAction; }
  int GetHelpTopicID() const override { return 3050; }
  QString GetQuickHelpFilename() const override { return u"PrevActionFailed.html"_s; }

 protected:
  bool Execute() override;
};

}  // namespace Tarvo
