// Dispatchers with a queue and a delivery thread of their own.
#pragma once

#include <memory>
#include <thread>

#include "Messaging/Interfaces.h"

namespace Tarvo {

// Delivers on its own thread. An error of the target is reported to the channel, and delivery goes on. When
// the dispatcher goes, it drops what is still queued.
class TThreadedMessageDispatcher : public IMessageDispatcher,
                                   public std::enable_shared_from_this<TThreadedMessageDispatcher> {
 public:
  TThreadedMessageDispatcher() : TThreadedMessageDispatcher(false) {}
  ~TThreadedMessageDispatcher() override;

  void SetChannel(const std::shared_ptr<IMessageChannel>& channel) override;
  std::shared_ptr<IMessageChannel> GetChannel() const override;
  void SetTarget(const std::weak_ptr<IMessageTarget>& target) override;
  std::shared_ptr<IMessageTarget> GetTarget() const override;
  void SetEnabled(bool enabled) override;  // disabled, it still delivers what it has
  bool GetEnabled() const override;
  void PostMessage(const std::shared_ptr<const TCoreMessage>& message) override;

  // Returns when all that was posted before has been delivered. Not for use by the target.
  void WaitUntilDelivered();

 protected:
  explicit TThreadedMessageDispatcher(bool onMainThread);

 private:
  class TQueue;

  const std::shared_ptr<TQueue> FQueue;  // shared with the thread
  std::jthread FThread;
};

// Delivers on the main thread, in batches. Disabled, it keeps what it has until it is enabled again.
class TUIMessageDispatcher : public TThreadedMessageDispatcher {
 public:
  TUIMessageDispatcher() : TThreadedMessageDispatcher(true) {}
};

// For hosts.
class TMessageDispatcherFactory {
 public:
  static std::shared_ptr<IMessageDispatcher> CreateDispatcher();
  static std::shared_ptr<IMessageDispatcher> CreateUIDispatcher();
};

class TMessageChannelFactory {
 public:
  static std::shared_ptr<IMessageChannel> CreateChannel();
};

}  // namespace Tarvo
