// One run of an action. Only the sources of TKQAction include this.
#pragma once

#include <condition_variable>
#include <mutex>

#include "Actions/Base.h"

namespace Tarvo {

// All that belongs to the time between StartAction and EndAction. A thread that still sends a message when
// the action has ended holds the run until it is done.
class TKQAction::TRun {
 public:
  explicit TRun(std::shared_ptr<IKQActionContext> context) : Context(std::move(context)) {}

  const std::shared_ptr<IKQActionContext> Context;

  void Stop() {
    Request([this] { FStopped = true; });
  }
  void Terminate() {
    FTerminate.request_stop();
    Request([] {});
  }
  void SkipPause() {
    Request([this] { FPauseSkipped = true; });
  }
  bool IsStopped() const { return FStopped; }
  bool IsTerminated() const { return FTerminate.stop_requested(); }
  bool IsEnded() const { return IsStopped() || IsTerminated(); }
  bool CanGoOn() const { return !IsEnded() && !StatusScriptFailed; }  // with another attempt
  std::stop_token GetTerminateToken() const { return FTerminate.get_token(); }

  // False as soon as the action is stopped or terminated.
  bool Wait(std::chrono::milliseconds time) {
    return !WaitUntil(time, [this] { return IsEnded(); });
  }

  bool IsPausing() const { return FPausing; }
  void BeginPause() {
    FPauseSkipped = false;
    FPausing = true;
  }
  void WaitForEndOfPause(std::chrono::milliseconds time) {
    WaitUntil(time, [this] { return IsEnded() || FPauseSkipped; });
  }
  void EndPause() { FPausing = false; }

  struct TLog {
    std::vector<TStatusTag> Groups;   // the open message groups, each with the highest tag in it
    std::optional<QString> Variable;  // what the variable for the messages will get
  };
  TGuarded<TLog> Log;
  TGuarded<TCanTerminateChangedCallback> CanTerminateChanged;
  std::atomic<bool> StatusScriptFailed = false;
  std::atomic<int> LastProgress = -1;

 private:
  template <class F>
  void Request(F change) {
    {
      const std::lock_guard lock(FMutex);
      change();
    }
    FChanged.notify_all();
  }
  bool WaitUntil(std::chrono::milliseconds time, const std::function<bool()>& condition);

  std::mutex FMutex;
  std::condition_variable FChanged;
  std::stop_source FTerminate;
  std::atomic<bool> FStopped = false, FPausing = false, FPauseSkipped = false;
};

// Marks an action whose messages this thread is looking at: what its monitors log themselves is not
// monitored, and what its script OnStatusMessage logs does not run that script again.
class TKQAction::TWorkScope {
 public:
  enum TWork { Monitors, StatusScript };

  TWorkScope(const TKQAction& action, TWork work) : FAction(action), FWork(work), FOuter(Innermost) {
    Innermost = this;
  }
  ~TWorkScope() { Innermost = FOuter; }
  TWorkScope(const TWorkScope&) = delete;
  TWorkScope& operator=(const TWorkScope&) = delete;

  static bool IsIn(const TKQAction& action, TWork work) {
    for (const auto* scope = Innermost; scope; scope = scope->FOuter)
      if (&scope->FAction == &action && scope->FWork == work) return true;
    return false;
  }

 private:
  static inline thread_local const TWorkScope* Innermost = nullptr;

  const TKQAction& FAction;
  const TWork FWork;
  const TWorkScope* const FOuter;
};

// Lets an action that does not run at the moment send messages while it is asked for the next one.
class TKQAction::TRunForAnswer {
 public:
  TRunForAnswer(TKQAction& action, const std::shared_ptr<IKQActionContext>& context) : FAction(action) {
    const auto shared = action.FShared.Lock();
    if (shared->Run) return;
    shared->Run = std::make_shared<TRun>(context);
    FIsOurs = true;
  }
  ~TRunForAnswer() {
    if (FIsOurs) FAction.EndAction();
  }
  TRunForAnswer(const TRunForAnswer&) = delete;
  TRunForAnswer& operator=(const TRunForAnswer&) = delete;

 private:
  TKQAction& FAction;
  bool FIsOurs = false;
};

}  // namespace Tarvo
