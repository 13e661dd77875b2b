#include "Messaging/Dispatchers.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <utility>
#include <vector>

#include "Messaging/Channel.h"
#include "Messaging/Control.h"
#include "Utils/Exceptions.h"
#include "Utils/MainThread.h"

namespace Tarvo {

namespace {

constexpr size_t BatchSize = 20;
// While records keep coming, they are collected for so long: waking the thread for each costs more than all
// else.
constexpr auto CollectingTime = std::chrono::milliseconds(1);

using TMessagePtr = std::shared_ptr<const TCoreMessage>;

}  // namespace

// What a dispatcher shares with its delivery thread, which may outlive it for a moment.
class TThreadedMessageDispatcher::TQueue : public std::enable_shared_from_this<TQueue> {
 public:
  explicit TQueue(bool onMainThread) : FOnMainThread(onMainThread) {}

  void Run(std::stop_token stop) {
    TMessagingControl::NeverWaitOnThisThread();
    for (;;) {
      std::vector<TMessagePtr> batch = TakeBatch(stop);
      if (stop.stop_requested()) return DropAll();
      if (FOnMainThread)  // the work keeps the queue alive: the main thread may come to it later
        TMainThread::RunAndWait([self = shared_from_this(), batch, stop] { self->Deliver(batch, stop); },
                                stop);
      else
        Deliver(batch, stop);
    }
  }

  void Add(const TMessagePtr& message) {
    std::lock_guard lock(FLock);
    if (!FEnabled) return;
    TMessagingControl::IncrementGlobalQueueDepth();
    FMessages.push_back(message);
    ++FAddedCount;
    if (FMessages.size() == (FIsAsleep ? 1 : BatchSize)) FChanged.notify_all();
  }

  // The records that wait for a disabled dispatcher of the main thread do not hold up the senders.
  void SetEnabled(bool enabled) {
    std::lock_guard lock(FLock);
    if (enabled == FEnabled) return;
    FEnabled = enabled;
    if (!FOnMainThread) return;
    const auto count = qint32(FMessages.size());
    if (enabled)
      TMessagingControl::IncrementGlobalQueueDepth(count);
    else
      TMessagingControl::DecrementGlobalQueueDepth(count);
    FChanged.notify_all();
  }

  bool GetEnabled() const { return Get(FEnabled); }
  std::shared_ptr<IMessageTarget> GetTarget() const { return Get(FTarget).lock(); }
  std::shared_ptr<IMessageChannel> GetChannel() const { return Get(FChannel).lock(); }
  void SetTarget(const std::weak_ptr<IMessageTarget>& target) { Set(FTarget, target); }
  void SetChannel(const std::weak_ptr<IMessageChannel>& channel) { Set(FChannel, channel); }

  void WaitUntilDelivered() {
    std::unique_lock lock(FLock);
    const auto delivered = [this, last = FAddedCount] { return FDeliveredCount >= last; };
    if (!TMainThread::IsCurrent()) return FDelivered.wait(lock, delivered);
    ++FMainThreadWaits;
    lock.unlock();
    TMainThread::WaitUntil([&] {
      std::lock_guard inner(FLock);
      return delivered();
    });
    lock.lock();
    --FMainThreadWaits;
  }

 private:
  template <class T>
  T Get(const T& field) const {
    std::lock_guard lock(FLock);
    return field;
  }
  template <class T>
  void Set(T& field, const T& value) {
    std::lock_guard lock(FLock);
    field = value;
  }

  bool IsHeld() const { return FOnMainThread && !FEnabled; }

  std::vector<TMessagePtr> TakeBatch(std::stop_token stop) {
    std::vector<TMessagePtr> batch;
    std::unique_lock lock(FLock);
    if (FBatchCount > 0) {
      FDeliveredCount += std::exchange(FBatchCount, 0);
      FDelivered.notify_all();
      if (FMainThreadWaits > 0) TMainThread::Notify();
    }
    const auto hasMessages = [&] { return !FMessages.empty() && !IsHeld(); };
    if (!hasMessages())
      FChanged.wait_for(lock, stop, CollectingTime,
                        [&] { return FMessages.size() >= BatchSize && !IsHeld(); });
    FIsAsleep = true;
    FChanged.wait(lock, stop, hasMessages);
    FIsAsleep = false;
    if (IsHeld()) return batch;
    const auto end = FMessages.begin() + std::min(BatchSize, FMessages.size());
    batch.assign(std::make_move_iterator(FMessages.begin()), std::make_move_iterator(end));
    FMessages.erase(FMessages.begin(), end);
    FBatchCount = qint64(batch.size());
    TMessagingControl::DecrementGlobalQueueDepth(qint32(batch.size()));
    return batch;
  }

  void Deliver(const std::vector<TMessagePtr>& batch, std::stop_token stop) {
    for (size_t i = 0; i < batch.size() && !stop.stop_requested(); ++i) {
      if (FOnMainThread && !GetEnabled()) return PutBack({batch.begin() + i, batch.end()});
      const std::shared_ptr<IMessageTarget> target = GetTarget();
      if (!target) return;
      try {
        target->HandleMessage(*batch[i]);
      } catch (...) {
        const QString error = CurrentExceptionMessage();
        if (const std::shared_ptr<IMessageChannel> channel = GetChannel()) channel->HandleError(error);
      }
    }
  }

  void PutBack(const std::vector<TMessagePtr>& rest) {
    std::lock_guard lock(FLock);
    FMessages.insert(FMessages.begin(), rest.begin(), rest.end());
    FBatchCount -= qint64(rest.size());
    if (!IsHeld()) TMessagingControl::IncrementGlobalQueueDepth(qint32(rest.size()));
  }

  // At the end: what is left counts no longer.
  void DropAll() {
    std::lock_guard lock(FLock);
    if (!IsHeld()) TMessagingControl::DecrementGlobalQueueDepth(qint32(FMessages.size()));
    FMessages.clear();
    FEnabled = false;
    FDeliveredCount = FAddedCount;
    FDelivered.notify_all();
  }

  const bool FOnMainThread;
  mutable std::mutex FLock;
  std::condition_variable_any FChanged;
  std::condition_variable_any FDelivered;
  std::deque<TMessagePtr> FMessages;
  bool FEnabled = true;
  bool FIsAsleep = false;      // the thread, until it is notified
  qint64 FAddedCount = 0;      // of all records ever
  qint64 FDeliveredCount = 0;  // likewise, without those of
  qint64 FBatchCount = 0;      // the batch that is being delivered
  int FMainThreadWaits = 0;
  std::weak_ptr<IMessageTarget> FTarget;
  std::weak_ptr<IMessageChannel> FChannel;
};

TThreadedMessageDispatcher::TThreadedMessageDispatcher(bool onMainThread)
    : FQueue(std::make_shared<TQueue>(onMainThread)),
      FThread([queue = FQueue](std::stop_token stop) { queue->Run(stop); }) {}

TThreadedMessageDispatcher::~TThreadedMessageDispatcher() {
  FThread.request_stop();
  // The target may have held the last reference; a thread cannot wait for itself.
  if (FThread.get_id() == std::this_thread::get_id()) FThread.detach();
}

void TThreadedMessageDispatcher::SetChannel(const std::shared_ptr<IMessageChannel>& channel) {
  const std::shared_ptr<IMessageChannel> old = FQueue->GetChannel();
  if (channel == old) return;
  const auto self = shared_from_this();
  if (old) old->UnSubscribe(self);
  FQueue->SetChannel(channel);
  if (channel) channel->Subscribe(self);
}

std::shared_ptr<IMessageChannel> TThreadedMessageDispatcher::GetChannel() const {
  return FQueue->GetChannel();
}
void TThreadedMessageDispatcher::SetTarget(const std::weak_ptr<IMessageTarget>& target) {
  FQueue->SetTarget(target);
}
std::shared_ptr<IMessageTarget> TThreadedMessageDispatcher::GetTarget() const { return FQueue->GetTarget(); }
void TThreadedMessageDispatcher::SetEnabled(bool enabled) { FQueue->SetEnabled(enabled); }
bool TThreadedMessageDispatcher::GetEnabled() const { return FQueue->GetEnabled(); }
void TThreadedMessageDispatcher::PostMessage(const std::shared_ptr<const TCoreMessage>& message) {
  FQueue->Add(message);
}
void TThreadedMessageDispatcher::WaitUntilDelivered() { FQueue->WaitUntilDelivered(); }

std::shared_ptr<IMessageDispatcher> TMessageDispatcherFactory::CreateDispatcher() {
  return std::make_shared<TThreadedMessageDispatcher>();
}
std::shared_ptr<IMessageDispatcher> TMessageDispatcherFactory::CreateUIDispatcher() {
  return std::make_shared<TUIMessageDispatcher>();
}
std::shared_ptr<IMessageChannel> TMessageChannelFactory::CreateChannel() {
  return std::make_shared<TTarvoMessageChannel>();
}

}  // namespace Tarvo
