#pragma once

#include <memory>
#include <thread>

namespace Tarvo {

class IKQTimeoutTarget {
 public:
  virtual ~IKQTimeoutTarget() = default;
  virtual int GetTimeoutMinutes() = 0;
  virtual void TimeoutElapsed() = 0;  // on the monitor's thread
};

// Tells its target when the time is over, unless it is terminated or destroyed before. It keeps the target
// for so long.
class TTimeoutMonitorThread {
 public:
  explicit TTimeoutMonitorThread(std::shared_ptr<IKQTimeoutTarget> target);
  void Terminate() { FThread.request_stop(); }

 private:
  std::jthread FThread;
};

}  // namespace Tarvo
