// What hosts hear of runs, and instances of each other.
#include "Project/InstanceMessages.h"
#include "Project/MessageService.h"
#include "Support.h"
#include "Utils/MainThread.h"

namespace Tarvo {
namespace {

class TListener : public IMessageTarget {
 public:
  void HandleMessage(const TCoreMessage& message) override { Seen.push_back(message.MsgID); }
  std::vector<quint32> Seen;
};

TEST(MessageService, SendsWhatASubscriberWants) {
  TProjectMessageService service;
  const auto all = std::make_shared<TListener>(), started = std::make_shared<TListener>();
  EXPECT_TRUE(service.SubScribe(all));
  EXPECT_TRUE(service.SubScribe(started, TProjectStartedMessage::ID));
  EXPECT_FALSE(service.SubScribe(started));
  service.SendProjectMessage(TProjectStartedMessage());
  service.SendProjectMessage(TProjectCompletedMessage());
  EXPECT_THAT(all->Seen, testing::ElementsAre(1281u, 1282u));
  EXPECT_THAT(started->Seen, testing::ElementsAre(1281u));
  service.UnSubScribe(all);
  service.SendProjectMessage(TProjectStartedMessage());
  EXPECT_EQ(all->Seen.size(), 2u);
}

TEST(InstanceMessages, ReachAllReceivers) {
  std::vector<TInstanceMessage> first, second;
  const auto receive = [](auto& messages) {
    return [&messages](const TInstanceMessage& message) {
      EXPECT_TRUE(TMainThread::IsCurrent());
      messages.push_back(message);
    };
  };
  const TInstanceMessageReceiver one(receive(first));
  {
    const TInstanceMessageReceiver two(receive(second));
    KQSendBroadcastCloseRequest(u"a/b.orp5"_s, true, 7);
  }
  KQSendReloadPackagesMessage();
  ASSERT_EQ(first.size(), 2u);
  EXPECT_EQ(second.size(), 1u);

  using enum TCloseRequest;
  EXPECT_EQ(KQCheckForCloseKelquinRequest(first[0], u"a\\b.orp5"_s, 1), Force);
  EXPECT_EQ(KQCheckForCloseKelquinRequest(first[0], u"a/b.orp5"_s, 7), None);  // its own
  EXPECT_EQ(KQCheckForCloseKelquinRequest(first[0], u"a/c.orp5"_s, 1), None);
  EXPECT_EQ(first[1].Kind, TInstanceMessage::TKind::ReloadPackages);
  EXPECT_EQ(KQCheckForCloseKelquinRequest(first[1], {}, 1), None);
  EXPECT_EQ(KQCheckForCloseKelquinRequest({TInstanceMessage::TKind::QuietClose, 7, u"C:\\Work\\Build.ORP5"_s},
                                          u"c:\\work\\build.orp5"_s, 1),
            Quiet);
}

}  // namespace
}  // namespace Tarvo
