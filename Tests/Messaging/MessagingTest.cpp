// Channels, dispatchers and the brake on fast senders.
#include <future>

#include "Messaging/Channel.h"
#include "Messaging/Control.h"
#include "Messaging/Dispatchers.h"
#include "Messaging/Messages.h"
#include "Support.h"
#include "Utils/MainThread.h"

namespace Tarvo {
namespace {

TCoreActionProgressMessage Progress(int value) { return {.Progress = value}; }

// Collects the progress values that it gets, and does with each what the test asks for.
class TCollector : public IMessageTarget {
 public:
  explicit TCollector(std::function<void(int)> onValue = {}) : FOnValue(std::move(onValue)) {}
  void HandleMessage(const TCoreMessage& message) override {
    if (message.MsgID != TCoreActionProgressMessage::ID) return;
    const int value = message.As<TCoreActionProgressMessage>().Progress;
    Values.Lock()->push_back(value);
    if (FOnValue) FOnValue(value);
  }

  TGuarded<std::vector<int>> Values;

 private:
  std::function<void(int)> FOnValue;
};

template <class TDispatcher = TThreadedMessageDispatcher>
std::shared_ptr<TDispatcher> Connect(const std::shared_ptr<IMessageChannel>& channel,
                                     const std::shared_ptr<IMessageTarget>& target) {
  const auto dispatcher = std::make_shared<TDispatcher>();
  dispatcher->SetTarget(target);
  dispatcher->SetChannel(channel);
  return dispatcher;
}

TEST(Messages, NameTheRunsOfActionsAndLists) {
  const TCoreActionStartMessage start{.ActionID = u"{A}"_s, .ActionInstance = 2, .TargetCurrentID = u"{T}"_s};
  EXPECT_EQ(start.MsgID, 5150u);
  EXPECT_EQ(start.ActionInstanceID(), u"{A}2"_s);
  EXPECT_EQ(start.ActionListInstanceID(), u"{T}0"_s);
  EXPECT_EQ(start.ParentActionInstanceID(), u"0"_s);
}

TEST(Channel, DeliversInOrderToEverySubscriberOnce) {
  const auto channel = TMessageChannelFactory::CreateChannel();
  const auto first = std::make_shared<TCollector>([](int value) {
    if (value == 1) throw EException(u"bad value"_s);
  });
  const auto second = std::make_shared<TCollector>();
  TGuarded<QString> error;
  channel->SetOnError([&](const QString& text) { error.Set(text); });
  const auto one = Connect(channel, first), two = Connect(channel, second);
  channel->Subscribe(one);
  channel->Post(TCoreBuildPauseMessage());
  for (int i = 0; i < 200; ++i) channel->Post(Progress(i));
  one->WaitUntilDelivered();
  two->WaitUntilDelivered();
  EXPECT_EQ(first->Values.Get().size(), 200u);
  EXPECT_TRUE(std::ranges::is_sorted(second->Values.Get()));
  EXPECT_EQ(error.Get(), u"bad value"_s);

  two->SetChannel(nullptr);
  channel->Post(Progress(7));
  channel->SetEnabled(false);
  channel->Post(Progress(8));
  one->WaitUntilDelivered();
  EXPECT_EQ(first->Values.Get().back(), 7);
  EXPECT_EQ(second->Values.Get().size(), 200u);
}

TEST(Channel, ProxyHasAnOwnerOfItsOwn) {
  const auto channel = std::make_shared<TTarvoMessageChannel>();
  channel->SetOwnerID(u"A"_s);
  TTarvoMessageChannelProxy proxy(channel);
  proxy.SetOwnerID(u"B"_s);
  EXPECT_EQ(proxy.GetOwnerID(), u"B"_s);
  proxy.SetIncludeParentID(true);
  EXPECT_EQ(proxy.GetOwnerID(), u"A,B"_s);
  const auto target = std::make_shared<TCollector>();
  const auto dispatcher = Connect(channel, target);
  proxy.Post(Progress(1));
  dispatcher->WaitUntilDelivered();
  EXPECT_THAT(target->Values.Get(), testing::ElementsAre(1));
}

TEST(Channel, HoldsBackFastSenders) {
  const auto channel = TMessageChannelFactory::CreateChannel();
  std::promise<void> gate;
  const auto open = gate.get_future().share();
  const auto target = std::make_shared<TCollector>([&](int) { open.wait(); });
  const auto dispatcher = Connect(channel, target);
  std::atomic<int> posted = 0;
  std::jthread sender([&] {
    for (int i = 0; i < 300; ++i) {
      channel->Post(Progress(i));
      ++posted;
    }
  });
  // The dispatcher may take its first batch of 20 before the sender has to stop at 100, or after.
  while (TMessagingControl::GetGlobalQueueDepth() < 80) std::this_thread::yield();
  channel->Post(Progress(-1));  // the main thread never waits
  EXPECT_LE(posted, 120);
  gate.set_value();
  sender.join();
  dispatcher->WaitUntilDelivered();
  EXPECT_EQ(target->Values.Get().size(), 301u);
  EXPECT_EQ(TMessagingControl::GetGlobalQueueDepth(), 0);
}

// The program that the last action runs may go on, and write without end.
TEST(Channel, HoldsBackFastSendersAlsoOfAStoppedRun) {
  const auto channel = TMessageChannelFactory::CreateChannel();
  constexpr int count = 20000;
  std::atomic<int> posted = 0;
  int farthest = 0;
  const auto target = std::make_shared<TCollector>([&](int i) {
    while (posted < std::min(i + 30, count)) std::this_thread::yield();
    farthest = std::max(farthest, posted - i);
  });
  const auto dispatcher = Connect(channel, target);
  std::jthread sender([&](std::stop_token stop) {
    TMessagingControl::WaitOnlyForBusyReceiversAfter(stop);
    while (!stop.stop_requested()) std::this_thread::yield();
    for (; posted < count; ++posted) channel->Post(Progress(posted));
  });
  sender.request_stop();
  sender.join();
  dispatcher->WaitUntilDelivered();
  EXPECT_LE(farthest, 130);
}

TEST(Dispatcher, WakesUpWhereverItSleeps) {
  const auto channel = TMessageChannelFactory::CreateChannel();
  std::atomic<int> delivered = 0;
  const auto target = std::make_shared<TCollector>([&](int) { ++delivered; });
  const auto dispatcher = Connect(channel, target);
  for (int i = 0; i < 5; ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(i));  // deeper from time to time
    dispatcher->WaitUntilDelivered();                           // wakes it for nothing
    channel->Post(Progress(i));
    while (delivered <= i) std::this_thread::yield();
  }
}

TEST(Dispatcher, KeepsRecordsForADisabledMainThread) {
  const auto channel = TMessageChannelFactory::CreateChannel();
  std::shared_ptr<TUIMessageDispatcher> dispatcher;
  const auto target = std::make_shared<TCollector>([&](int value) {
    EXPECT_TRUE(TMainThread::IsCurrent());
    if (value == 2) dispatcher->SetEnabled(false);
  });
  dispatcher = Connect<TUIMessageDispatcher>(channel, target);
  for (int i = 0; i < 5; ++i) channel->Post(Progress(i));
  TMainThread::WaitUntil([&] { return !dispatcher->GetEnabled(); });
  EXPECT_EQ(target->Values.Get().size(), 3u);
  EXPECT_EQ(TMessagingControl::GetGlobalQueueDepth(), 0);
  dispatcher->SetEnabled(true);
  dispatcher->WaitUntilDelivered();
  EXPECT_THAT(target->Values.Get(), testing::ElementsAre(0, 1, 2, 3, 4));
}

TEST(Dispatcher, MayGoWhileItDelivers) {
  for (const bool onMainThread : {false, true}) {
    const auto channel = TMessageChannelFactory::CreateChannel();
    std::shared_ptr<IMessageDispatcher> dispatcher;
    std::atomic<bool> gone = false;
    const auto target = std::make_shared<TCollector>([&](int) {
      dispatcher->SetChannel(nullptr);
      dispatcher.reset();
      gone = true;
      TMainThread::Notify();
    });
    dispatcher = onMainThread ? TMessageDispatcherFactory::CreateUIDispatcher()
                              : TMessageDispatcherFactory::CreateDispatcher();
    dispatcher->SetTarget(target);
    dispatcher->SetChannel(channel);
    channel->Post(Progress(1));
    TMainThread::WaitUntil([&] { return gone.load(); });
  }
  while (TMessagingControl::GetGlobalQueueDepth() != 0) std::this_thread::yield();
}

TEST(MainThread, RunsWorkOfOtherThreads) {
  std::atomic<bool> ended = false;
  int value = 0;
  std::jthread other([&] {
    EXPECT_TRUE(TMainThread::RunAndWait([&] { value = TMainThread::IsCurrent() ? 5 : 0; }));
    EXPECT_EQ(MessageOf([] { TMainThread::RunAndWait([] { throw EException(u"inside"_s); }); }), u"inside"_s);
    std::stop_source stop;
    stop.request_stop();
    EXPECT_FALSE(TMainThread::RunAndWait([] {}, stop.get_token()));
    ended = true;
    TMainThread::Notify();
  });
  TMainThread::WaitUntil([&] { return ended.load(); });
  EXPECT_EQ(value, 5);
}

}  // namespace
}  // namespace Tarvo
