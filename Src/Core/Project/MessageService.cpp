#include "Project/MessageService.h"

#include <algorithm>

namespace Tarvo {

bool TProjectMessageService::SubScribe(const std::shared_ptr<IMessageTarget>& subscriber, quint32 mask) {
  const auto subscribers = FSubscribers.Lock();
  std::erase_if(*subscribers, [](const TSubscriber& other) { return other.Target.expired(); });
  if (std::ranges::any_of(*subscribers,
                          [&](const TSubscriber& other) { return other.Target.lock() == subscriber; }))
    return false;
  subscribers->push_back({subscriber, mask});
  return true;
}

void TProjectMessageService::UnSubScribe(const IMessageTarget& subscriber) {
  std::erase_if(*FSubscribers.Lock(),
                [&](const TSubscriber& other) { return other.Target.lock().get() == &subscriber; });
}

void TProjectMessageService::SendProjectMessage(const TCoreMessage& message) const {
  for (const auto& [subscriber, mask] : FSubscribers.Get()) {
    const auto target = subscriber.lock();
    if (target && (message.MsgID & mask) == mask) target->HandleMessage(message);
  }
}

TProjectMessageService& ProjectRunnerMessageService() {
  static TProjectMessageService service;
  return service;
}

}  // namespace Tarvo
