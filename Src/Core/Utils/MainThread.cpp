#include "Utils/MainThread.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <exception>
#include <memory>
#include <mutex>
#include <thread>

#include "Utils/Exceptions.h"

namespace Tarvo {

namespace {

// After a look at its queue, a waiting main thread is woken in this time only by what is urgent. In a run of
// many short programs, each would wake it twice, which takes a good part of the time that its start needs.
constexpr auto RestingTime = std::chrono::milliseconds(5);

struct TState {
  std::mutex Lock;
  std::condition_variable Changed;
  std::thread::id Thread;
  std::deque<std::function<void()>> Works;
  quint64 Changes = 0, UrgentChanges = 0;  // count what a waiting main thread has to look at
  bool IsResting = false;
  std::function<void()> OnQueued;
};

// Never destroyed: other threads may still wait for it while the process ends.
TState& State() {
  static auto& state = *new TState;
  return state;
}

void Add(std::function<void()> work, bool isUrgent) {
  std::function<void()> onQueued;
  bool wakes = false;
  {
    std::lock_guard lock(State().Lock);
    State().Works.push_back(std::move(work));
    ++State().Changes;
    State().UrgentChanges += isUrgent;
    wakes = isUrgent || !State().IsResting;
    onQueued = State().OnQueued;
  }
  if (wakes) State().Changed.notify_all();
  if (onQueued) onQueued();
}

// What RunAndWait and the main thread share about one piece of work.
struct TWaitedWork {
  std::function<void()> Work;
  std::mutex Lock;
  std::condition_variable_any Ended;
  bool HasEnded = false;
  std::exception_ptr Error;

  void Run() {
    std::exception_ptr error;
    try {
      Work();
    } catch (...) {
      error = std::current_exception();
    }
    std::lock_guard lock(Lock);
    Error = error;
    HasEnded = true;
    Ended.notify_all();
  }
};

}  // namespace

void TMainThread::Enter() {
  std::lock_guard lock(State().Lock);
  State().Thread = std::this_thread::get_id();
}

bool TMainThread::IsCurrent() {
  std::lock_guard lock(State().Lock);
  return State().Thread == std::this_thread::get_id();
}

void TMainThread::Queue(std::function<void()> work) { Add(std::move(work), true); }
void TMainThread::QueueLater(std::function<void()> work) { Add(std::move(work), false); }

bool TMainThread::RunAndWait(std::function<void()> work, std::stop_token stop) {
  if (IsCurrent()) {
    work();
    return true;
  }
  if (stop.stop_requested()) return false;
  const auto waited = std::make_shared<TWaitedWork>();
  waited->Work = std::move(work);
  Queue([waited] { waited->Run(); });
  std::unique_lock lock(waited->Lock);
  if (!waited->Ended.wait(lock, stop, [&] { return waited->HasEnded; })) return false;
  if (waited->Error) std::rethrow_exception(waited->Error);
  return true;
}

void TMainThread::Pump() {
  Assert(IsCurrent(), "Only the main thread serves its queue");
  std::unique_lock lock(State().Lock);
  // Only what waits now: work that always leads to more of it must not keep a host for ever.
  for (size_t count = State().Works.size(); count > 0 && !State().Works.empty(); --count) {
    const std::function<void()> work = std::move(State().Works.front());
    State().Works.pop_front();
    lock.unlock();
    work();
    lock.lock();
  }
}

void TMainThread::WaitUntil(const std::function<bool()>& condition) {
  for (;;) {
    std::unique_lock lock(State().Lock);
    const quint64 seen = State().Changes, seenUrgent = State().UrgentChanges;
    lock.unlock();
    Pump();
    if (condition()) return;
    lock.lock();
    State().IsResting = true;
    State().Changed.wait_for(lock, RestingTime, [&] { return State().UrgentChanges != seenUrgent; });
    State().IsResting = false;
    State().Changed.wait(lock, [&] { return State().Changes != seen; });
  }
}

void TMainThread::Notify() {
  std::lock_guard lock(State().Lock);
  ++State().Changes;
  ++State().UrgentChanges;
  State().Changed.notify_all();
}

void TMainThread::WaitFor(const std::function<void()>& work) {
  if (!IsCurrent()) return work();
  std::atomic<bool> hasEnded = false;
  std::exception_ptr error;
  {
    const std::jthread worker([&] {
      try {
        work();
      } catch (...) {
        error = std::current_exception();
      }
      hasEnded = true;
      Notify();
    });
    WaitUntil([&] { return hasEnded.load(); });
  }
  if (error) std::rethrow_exception(error);
}

void TMainThread::SetOnQueued(std::function<void()> callback) {
  std::lock_guard lock(State().Lock);
  State().OnQueued = std::move(callback);
}

}  // namespace Tarvo
