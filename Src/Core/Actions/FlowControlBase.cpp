#include "Actions/FlowControlBase.h"

namespace Tarvo {

void TKQFlowControlAction::GetHiddenProperties(TStringList& properties) const {
  TKQAction::GetHiddenProperties(properties);
  properties.insert(properties.end(), {u"MaxRetryAttempts"_s, u"RetryCount"_s, u"RetryPauseInterval"_s});
}

}  // namespace Tarvo
