#include "Utils/ExitGuard.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>

namespace Tarvo {

namespace {

std::atomic<int> Guards = 0;

}  // namespace

TExitGuard::TExitGuard() {
  // Registered only now, so that it is called before the engine's static objects are destroyed.
  [[maybe_unused]] static const int once = std::atexit(OnExit);
  ++Guards;
}

TExitGuard::~TExitGuard() { --Guards; }

void TExitGuard::OnExit() {
  if (Guards == 0) return;
  std::fputs("The process was ended during a run, by a plug-in or an error that nobody has caught.\n",
             stderr);
  std::_Exit(1);
}

}  // namespace Tarvo
