#include "Logging/Receiver.h"

#include <QScopeGuard>

#include "Messaging/Messages.h"

namespace Tarvo {

class TKQLogReceiver::TTarget : public IMessageTarget {
 public:
  explicit TTarget(std::shared_ptr<TKQLogArchive> archive) : FArchive(std::move(archive)) {}

  void HandleMessage(const TCoreMessage& message) override {
    if (message.MsgID == TCoreBuildStartMessage::ID) {
      IsFinished = false;
      FIsWriting = !IsDisabled;
      if (!FIsWriting) FArchive->IgnoreBuild();
    }
    const bool isEnd = message.MsgID == TCoreBuildEndMessage::ID;
    const auto handled = qScopeGuard([&] { IsFinished = IsFinished || isEnd; });
    if (FIsWriting) FArchive->Write(message);
  }

  std::atomic<bool> IsFinished = true;
  std::atomic<bool> IsDisabled = false;

 private:
  const std::shared_ptr<TKQLogArchive> FArchive;
  bool FIsWriting = true;
};

TKQLogReceiver::TKQLogReceiver(std::shared_ptr<TKQLogArchive> archive,
                               const std::shared_ptr<IMessageChannel>& channel)
    : FArchive(std::move(archive)),
      FTarget(std::make_shared<TTarget>(FArchive)),
      FMessageDispatcher(std::make_shared<TThreadedMessageDispatcher>()) {
  FMessageDispatcher->SetTarget(FTarget);
  FMessageDispatcher->SetChannel(channel);
}

TKQLogReceiver::~TKQLogReceiver() {
  FMessageDispatcher->WaitUntilDelivered();
  FMessageDispatcher->SetChannel(nullptr);
}

bool TKQLogReceiver::GetFinished() const { return FTarget->IsFinished; }
void TKQLogReceiver::SetDisableSaveLogtoArchive(bool disable) { FTarget->IsDisabled = disable; }

}  // namespace Tarvo
