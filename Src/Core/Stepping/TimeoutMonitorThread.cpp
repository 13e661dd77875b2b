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
  const auto isTerminated = [&stop] { return stop.stop_requested(); };
  if (!terminated.wait_for(lock, stop, std::chrono::minutes(target->GetTimeoutMinutes()), isTerminated))
    target->TimeoutElapsed();
}

}  // namespace

TTimeoutMonitorThread::TTimeoutMonitorThread(std::shared_ptr<IKQTimeoutTarget> target)
    : FThread([target = std::move(target)](const std::stop_token& stop) mutable {
        Watch(stop, std::exchange(target, nullptr));
      }) {}

}  // namespace Tarvo
