#include "Messaging/Control.h"

#include <atomic>
#include <condition_variable>
#include <mutex>

#include "Utils/MainThread.h"

namespace Tarvo {

namespace {

constexpr qint32 FullDepth = 100, LowDepth = 50;
constexpr qint32 FillingDepth = 40;  // a receiver that is woken by then is there before senders have to wait
constexpr std::chrono::minutes LongestPause(10);
constexpr std::chrono::milliseconds LongestPauseAfterStop(500);

struct TFlow {
  std::atomic<qint32> Depth = 0;
  std::mutex Lock;
  std::condition_variable_any Changed;
  quint64 Openings = 0;  // how often the depth has fallen to LowDepth
};

TFlow& Flow() {
  static TFlow flow;
  return flow;
}

thread_local bool NeverWaits = false;
thread_local std::stop_token StopOfThread;

void Open(TFlow& flow) {
  ++flow.Openings;
  flow.Changed.notify_all();
}

}  // namespace

bool TMessagingControl::IncrementGlobalQueueDepth(qint32 count) {
  return Flow().Depth.fetch_add(count) + count >= FillingDepth;
}

void TMessagingControl::DecrementGlobalQueueDepth(qint32 count) {
  TFlow& flow = Flow();
  const qint32 before = flow.Depth.fetch_sub(count);
  if (before <= LowDepth || before - count > LowDepth) return;
  const std::lock_guard lock(flow.Lock);
  Open(flow);
}

qint32 TMessagingControl::GetGlobalQueueDepth() { return Flow().Depth; }

void TMessagingControl::PushbackIfNeeded() {
  TFlow& flow = Flow();
  const std::stop_token& stop = StopOfThread;
  if (flow.Depth < FullDepth || NeverWaits || TMainThread::IsCurrent()) return;
  std::unique_lock lock(flow.Lock);
  const auto isOpen = [&, seen = flow.Openings] { return flow.Openings != seen; };
  if (flow.Depth < FullDepth) return;
  // The program that a run still waits for may write faster than any receiver reads.
  if (stop.stop_requested())
    NeverWaits = !flow.Changed.wait_for(lock, LongestPauseAfterStop, isOpen);
  else if (!flow.Changed.wait_for(lock, stop, LongestPause, isOpen) && !stop.stop_requested())
    Open(flow);
}

void TMessagingControl::NeverWaitOnThisThread() { NeverWaits = true; }
void TMessagingControl::WaitOnlyForBusyReceiversAfter(std::stop_token stop) {
  StopOfThread = std::move(stop);
}

}  // namespace Tarvo
