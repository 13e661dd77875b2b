#include "Actions/FlowControlBase.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

namespace {

bool CountsInBlock(const TKQAction& action) { return action.GetEnabled() && !action.IsComment(); }

}  // namespace

void TKQFlowControlAction::Describe(TClass<TKQFlowControlAction, TKQAction>& c) {
  c.NotShown({"MaxRetryAttempts", "RetryCount", "RetryPauseInterval"});
}

std::shared_ptr<TKQAction> GetNextBlockSibling(const TKQAction& action) {
  auto sibling = action.GetNextSibling();
  while (sibling && !CountsInBlock(*sibling)) sibling = sibling->GetNextSibling();
  return sibling;
}

std::shared_ptr<TKQAction> GetPrevBlockSibling(const TKQAction& action) {
  auto sibling = action.GetPrevSibling();
  while (sibling && !CountsInBlock(*sibling)) sibling = sibling->GetPrevSibling();
  return sibling;
}

}  // namespace Tarvo
