#pragma once

#include <chrono>

#include "Actions/Base.h"
#include "Actions/Facets.h"
#include "Process/Process.h"

namespace Tarvo {

// What all actions that run programs share: a time-out, a priority, processors and another user.
class TKQMultiExecAction : public TKQAction, public IKQTimeoutAction {
 public:
  static void Describe(TClass<TKQMultiExecAction, TKQAction>& c);

  bool GetCanTimeout() const override { return true; }
  bool GetTimedOut() const override { return FTimedOut; }
  bool CanImpersonateUser() const override { return true; }

  bool GetEnableTimeout() const override { return FEnableTimeout; }
  void SetEnableTimeout(bool enable) override { FEnableTimeout = enable; }
  int GetTimeoutLength() const override { return int(FTimeoutLength); }
  void SetTimeoutLength(int minutes) override { FTimeoutLength = quint32(minutes); }
  quint32 GetProcessorAffinity() const { return FProcessorAffinity; }
  void SetProcessorAffinity(quint32 mask);  // keeps only processors that the machine has
  void SetProcessPriority(TKQExecuteThreadPriority priority) { FProcessPriority = priority; }

 protected:
  void BeforeActionExecute() override;

  // A program with all these settings. Its time is what is left since the attempt has begun.
  std::shared_ptr<TKQProcess> NewActionProcess();
  // False when the program did not end by itself in time, or was ended for a dialog. There can be a message
  // for the log in either case; the second form logs it.
  bool CheckProcessCleanExit(const TKQProcess& process, QString& message);
  bool CheckProcessCleanExit(const TKQProcess& process);

 private:
  bool FEnableTimeout = false, FTerminateOnTimeout = false, FUseErrorDialogMonitor = false;
  quint32 FTimeoutLength = 2;  // in minutes
  TKQExecuteThreadPriority FProcessPriority = TKQExecuteThreadPriority::tpNormal;
  quint32 FProcessorAffinity = 0;

  std::chrono::steady_clock::time_point FStartTime;
  std::atomic<bool> FTimedOut = false;
};

}  // namespace Tarvo
