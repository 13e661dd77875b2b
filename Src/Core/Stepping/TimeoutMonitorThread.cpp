#include "Stepping/TimeoutMonitorThread.h"

#include <condition_variable>
#include <mutex>
#include <utility>

namespace Tarvo {

namespace {

void Watch(const std::stop_token& stop, const std::shared_ptr<IKQTimeoutTarget>& target) {
  std::mutex mutex;
  std::unique_lock lock(mutex);
  std::condition_variable_any terminated;
  // The answer of wait_for is not asked: it is false, too, when the stop comes just before the wait begins.
  terminated.wait_for(lock, stop, std::chrono::minutes(target->GetTimeoutMinutes()), [] { return false; });
  if (!stop.stop_requested()) target->TimeoutElapsed();
}

}  // namespace

TTimeoutMonitorThread::TTimeoutMonitorThread(std::shared_ptr<IKQTimeoutTarget> target)
    : FThread([target = std::move(target)](const std::stop_token& stop) mutable {
        Watch(stop, std::exchange(target, nullptr));
      }) {}

}  // namespace Tarvo
