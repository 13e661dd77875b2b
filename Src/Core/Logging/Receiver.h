#pragma once

#include <atomic>
#include <memory>

#include "Logging/Archive.h"
#include "Messaging/Dispatchers.h"

namespace Tarvo {

// Records what happens on a channel in an archive, on a thread of its own.
class TKQLogReceiver {
 public:
  TKQLogReceiver(std::shared_ptr<TKQLogArchive> archive, const std::shared_ptr<IMessageChannel>& channel);
  ~TKQLogReceiver();  // after all that was posted has been written
  TKQLogReceiver(const TKQLogReceiver&) = delete;
  TKQLogReceiver& operator=(const TKQLogReceiver&) = delete;

  // With all that was posted before. Not for use by the archive's own thread.
  const std::shared_ptr<TKQLogArchive>& GetArchive() const {
    WaitForExportReady();
    return FArchive;
  }
  bool GetFinished() const;  // no run is going on, or nothing is known of it yet
  // From the next run on, nothing is written.
  void SetDisableSaveLogtoArchive(bool disable);

  // Returns when the archive has all that was posted before.
  void WaitForExportReady() const { FMessageDispatcher->WaitUntilDelivered(); }

 private:
  class TTarget;

  const std::shared_ptr<TKQLogArchive> FArchive;
  const std::shared_ptr<TTarget> FTarget;
  const std::shared_ptr<TThreadedMessageDispatcher> FMessageDispatcher;
};

}  // namespace Tarvo
