#pragma once

#include "Actions/Base.h"
#include "Actions/Facets.h"

namespace Tarvo {

// Leaves the nearest loop around it, of whatever kind.
class TExitLoopAction : public TKQAction, public IKQExitLoopAction {
 public:
  static void Describe(TClass<TExitLoopAction, TKQAction>& c);

  TKQActionType GetActionType() const override { return TKQActionType::atExitLoop; }
  std::shared_ptr<TKQAction> GetLoopAction() const override;
  std::shared_ptr<TKQAction> GetNextAction(const std::shared_ptr<IKQActionContext>& context,
                                           TKQAction& action) override;

 protected:
  bool Execute() override;
};

}  // namespace Tarvo
