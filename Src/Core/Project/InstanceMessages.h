// What running instances of the program ask of each other. A host decides what it does then.
#pragma once

#include <functional>
#include <memory>

#include <QString>

#include "Platform/ProgramMessages.h"

namespace Tarvo {

struct TInstanceMessage {
  enum class TKind { QuietClose, ForceClose, ReloadPackages };

  TKind Kind;
  quint32 SenderID = 0;  // chosen by the sender, who gets its own messages too
  QString FileName = {};
};

// Hands the messages to the host on the main thread, as long as the object lives. The senders wait for it.
class TInstanceMessageReceiver {
 public:
  explicit TInstanceMessageReceiver(std::function<void(const TInstanceMessage& message)> handler);

 private:
  Platform::TMessageReceiver FReceiver;
};

// Asks the instance that has the project open to close it: quietly when nothing is lost, or in any case.
void KQSendBroadcastCloseRequest(const QString& fileName, bool force, quint32 senderID);
// Asks all instances to load their action packages again.
void KQSendReloadPackagesMessage();

// Whether a message asks the instance with this project and this ID to close it.
enum class TCloseRequest { None, Quiet, Force };
TCloseRequest KQCheckForCloseKelquinRequest(const TInstanceMessage& message, const QString& fileName,
                                            quint32 ownID);

}  // namespace Tarvo
