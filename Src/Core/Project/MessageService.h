// Tells hosts that a project starts or ends to run, whatever part of the program runs it.
#pragma once

#include <memory>
#include <vector>

#include "Messaging/Interfaces.h"
#include "Project/Interfaces.h"
#include "Utils/Guarded.h"

namespace Tarvo {

enum class TProjectStartMode {
  smRun,
  smRunSelectedAction,
  smRunSelectedActionAndChildren,
  smStartFromAction,
  smContinue
};

struct TProjectStartedMessage : TCoreMessageOf<1281> {
  std::shared_ptr<IKQProject> Project;
  TProjectStartMode StartMode = TProjectStartMode::smRun;
  bool IsIncludedProject = false;
};

struct TProjectCompletedMessage : TCoreMessageOf<1282> {
  std::shared_ptr<IKQProject> Project;
  bool Result = false;
  bool IsIncludedProject = false;
};

// Hands each message to its subscribers on the thread that sends it.
class TProjectMessageService {
 public:
  // With the ID of a message as mask, only that kind comes. False when it is subscribed already, whatever the
  // mask.
  bool SubScribe(const std::shared_ptr<IMessageTarget>& subscriber, quint32 mask = 0);
  void UnSubScribe(const std::shared_ptr<IMessageTarget>& subscriber);
  void SendProjectMessage(const TCoreMessage& message) const;

 private:
  struct TSubscriber {
    std::weak_ptr<IMessageTarget> Target;
    quint32 Mask;
  };

  TGuarded<std::vector<TSubscriber>> FSubscribers;
};

TProjectMessageService& ProjectRunnerMessageService();

}  // namespace Tarvo
