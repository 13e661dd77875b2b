#include "Messaging/Control.h"

#include <condition_variable>
#include <mutex>

#include "Utils/MainThread.h"

namespace Tarvo {

namespace {

constexpr qint32 FullDepth = 100, LowDepth = 50;
constexpr std::chrono::minutes LongestWait(10);

struct TFlow {
  std::mutex Lock;
  std::condition_variable Changed;
  qint32 Depth = 0;
  bool IsOpen = true;  // closes at FullDepth, opens again at LowDepth
};

TFlow& Flow() {
  static TFlow flow;
  return flow;
}

thread_local bool NeverWaits = false;

void Open(TFlow& flow) {
  flow.IsOpen = true;
  flow.Changed.notify_all();
}

}  // namespace

void TMessagingControl::IncrementGlobalQueueDepth(qint32 count) {
  TFlow& flow = Flow();
  std::lock_guard lock(flow.Lock);
  flow.Depth += count;
  if (flow.Depth >= FullDepth) flow.IsOpen = false;
}

void TMessagingControl::DecrementGlobalQueueDepth(qint32 count) {
  TFlow& flow = Flow();
  std::lock_guard lock(flow.Lock);
  flow.Depth -= count;
  if (!flow.IsOpen && flow.Depth <= LowDepth) Open(flow);
}

qint32 TMessagingControl::GetGlobalQueueDepth() {
  std::lock_guard lock(Flow().Lock);
  return Flow().Depth;
}

void TMessagingControl::PushbackIfNeeded() {
  TFlow& flow = Flow();
  std::unique_lock lock(flow.Lock);
  if (flow.IsOpen || NeverWaits || TMainThread::IsCurrent()) return;
  if (!flow.Changed.wait_for(lock, LongestWait, [&] { return flow.IsOpen; })) Open(flow);
}

void TMessagingControl::NeverWaitOnThisThread() { NeverWaits = true; }

}  // namespace Tarvo
