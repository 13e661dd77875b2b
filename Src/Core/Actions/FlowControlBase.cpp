#include "Actions/FlowControlBase.h"

namespace Tarvo {

namespace {

bool CountsInBlock(const TKQAction& action) { return action.GetEnabled() && !action.IsComment(); }

}  // namespace

void TKQFlowControlAction::GetHiddenProperties(TStringList& properties) const {
  TKQAction::GetHiddenProperties(properties);
  properties.insert(properties.end(), {u"MaxRetryAttempts"_s, u"RetryCount"_s, u"RetryPauseInterval"_s});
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
