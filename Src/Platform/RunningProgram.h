// Programs that the engine starts.
#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <stop_token>
#include <vector>

#include <QString>
#include <sys/types.h>

#include "Platform/Event.h"

namespace Tarvo::Platform {

class TEnvironment;

// What to start, and with what.
struct TProgramStart {
  QString Program;  // a path, or a name that is searched for in PATH
  std::vector<QString> Arguments;
  QString Folder;  // where it starts, and what its path is relative to; the host's own when empty
  const TEnvironment* Variables = nullptr;  // Environment() when none

  // Open files that it gets as its own.
  int Input = -1;   // -1: it reads nothing
  int Output = -1;  // -1: the host's
  int Error = -1;   // -1: the host's
};

// A program in a session of its own. It goes on when this object goes.
class TRunningProgram {
 public:
  enum class TWaitResult { Ended, Stopped, TimedOut };

  // None, with the system's error code, when the program cannot be started.
  static std::unique_ptr<TRunningProgram> Start(const TProgramStart& start, int& error);
  ~TRunningProgram();
  TRunningProgram(const TRunningProgram&) = delete;
  TRunningProgram& operator=(const TRunningProgram&) = delete;

  // Ended also when stop is requested at the same time.
  TWaitResult Wait(const std::stop_token& stop, std::optional<std::chrono::milliseconds> timeOut = {});
  // After its end. Like a shell, 128 and the number of the signal that ended it. Raises std::system_error
  // when the host has collected it, or ignores the end of its children.
  int GetExitCode() const;

  // Ends the program and everything that it has started, at once, and waits until it is gone.
  void EndTree();

 private:
  TRunningProgram() = default;
  void CollectExitCode();

  pid_t FId = -1;
  int FEnded = -1;  // readable when the program has ended
  TEvent FStopped;
  std::optional<int> FExitCode;  // negative: the system's error code
};

}  // namespace Tarvo::Platform
