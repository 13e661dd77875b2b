#include "Messaging/Channel.h"

#include <algorithm>

#include "Messaging/Control.h"

namespace Tarvo {

void TTarvoMessageChannel::HandleError(const QString& errorMessage) {
  if (const TOnErrorMethod method = FOnError.Get()) method(errorMessage);
}

void TTarvoMessageChannel::Subscribe(const std::shared_ptr<IMessageDispatcher>& dispatcher) {
  auto dispatchers = FDispatchers.Lock();
  if (std::ranges::find(**dispatchers, dispatcher) != (*dispatchers)->end()) return;
  auto changed = std::make_shared<TDispatchers>(**dispatchers);
  changed->push_back(dispatcher);
  *dispatchers = std::move(changed);
}

void TTarvoMessageChannel::UnSubscribe(const std::shared_ptr<IMessageDispatcher>& dispatcher) {
  auto dispatchers = FDispatchers.Lock();
  auto changed = std::make_shared<TDispatchers>(**dispatchers);
  std::erase(*changed, dispatcher);
  *dispatchers = std::move(changed);
}

void TTarvoMessageChannel::PostMessage(const std::shared_ptr<const TCoreMessage>& message) {
  if (!FEnabled) return;
  TMessagingControl::PushbackIfNeeded();
  const std::shared_ptr<const TDispatchers> dispatchers = FDispatchers.Get();
  for (const auto& dispatcher : *dispatchers)
    if (FEnabled && dispatcher->GetEnabled()) dispatcher->PostMessage(message);
}

QString TTarvoMessageChannelProxy::GetOwnerID() const {
  const QString own = FOwnerID.Get();
  return FIncludeParentID ? FActualChannel->GetOwnerID() + u',' + own : own;
}

}  // namespace Tarvo
