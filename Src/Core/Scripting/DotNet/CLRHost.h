#pragma once

#include "Scripting/DotNet/Runtime.h"
#include "Utils/Guarded.h"

namespace Tarvo {

// The runtime of this process. It starts at most once, and does not start again after a stop.
class TTRCLRHost {
 public:
  bool GetIsStarted() const { return FState.Lock()->Runtime; }
  bool GetCanStart() const { return !FState.Lock()->IsStopped; }

  // False when it is running already, has been stopped or is not there.
  bool Start(const QString& version);
  void Stop();  // what uses it goes on

  IManagedRuntime& GetRuntime() const;                         // raises when it has not been started
  QString GetReason() const { return FState.Lock()->Reason; }  // why it is not there

 private:
  struct TState {
    IManagedRuntime* Runtime = nullptr;
    bool IsStopped = false;
    QString Reason;
  };
  TGuarded<TState> FState;
};

TTRCLRHost& CLRHost();

}  // namespace Tarvo
