// Short messages between the running programs of one user. No other user can send or read them.
#pragma once

#include <chrono>
#include <functional>
#include <stop_token>
#include <thread>

#include <QByteArray>

#include "Platform/Descriptor.h"
#include "Platform/Event.h"

namespace Tarvo::Platform {

// Receives messages as long as it lives, one after the other on a thread of its own. The handler raises
// nothing; it ends soon when stop is requested, since the destructor waits for it.
class TMessageReceiver {
 public:
  using THandler = std::function<void(const QByteArray& message, const std::stop_token& stop)>;

  explicit TMessageReceiver(THandler handler);  // raises std::system_error
  ~TMessageReceiver();
  TMessageReceiver(const TMessageReceiver&) = delete;
  TMessageReceiver& operator=(const TMessageReceiver&) = delete;

 private:
  void Receive(const std::stop_token& stop);

  const THandler FHandler;
  const QByteArray FPath;
  const TDescriptor FSocket;
  TEvent FStopped;
  std::jthread FThread;
};

// To all receivers, also those of this program. Waits until each has handled the message, but never longer
// for one than the time-out.
void SendToPrograms(const QByteArray& message, std::chrono::milliseconds timeOut);

}  // namespace Tarvo::Platform
