// Work for the main thread: the one that called InitCore. A host runs it whenever it has time (Pump), and the
// main thread also runs it while it waits inside the engine.
#pragma once

#include <functional>
#include <stop_token>

namespace Tarvo {

class TMainThread {
 public:
  static void Enter();  // by InitCore: the calling thread is the main thread
  static bool IsCurrent();

  static void Queue(std::function<void()> work);
  static void QueueLater(std::function<void()> work);  // this may wait for a few ms

  // Runs the work on the main thread and waits for its end; an exception of the work is raised here. On the
  // main thread it runs at once. After a stop it returns False without waiting for the end, so the work
  // must own what it uses.
  static bool RunAndWait(std::function<void()> work, std::stop_token stop = {});

  // Both only on the main thread. WaitUntil serves the queue until the condition holds; who changes what the
  // condition reads calls Notify afterwards.
  static void Pump();
  static void WaitUntil(const std::function<bool()>& condition);
  static void Notify();

  // Does work that waits for something outside, such as a program or a file lock. On the main thread another
  // thread does it, while this one serves the queue. An exception of the work is raised here.
  static void WaitFor(const std::function<void()>& work);

  // Called from any thread when there is something to pump, for hosts with an event loop of their own.
  static void SetOnQueued(std::function<void()> callback);
};

}  // namespace Tarvo
