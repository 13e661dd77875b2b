#pragma once

namespace Tarvo {

// While one lives, the process ends at once when something in it calls exit, as runtimes do after an error
// that nobody has caught: the threads of a run would still use what exit destroys, and it would wait for
// them.
class TExitGuard {
 public:
  TExitGuard();
  ~TExitGuard();
  TExitGuard(const TExitGuard&) = delete;
  TExitGuard& operator=(const TExitGuard&) = delete;

  static void OnExit();  // also called by Mono, whose own exit would first wait for its threads
};

}  // namespace Tarvo
