#include "Platform/Signals.h"

#include <csignal>

namespace Tarvo::Platform {

namespace {

void Replace(int number, sighandler_t from, sighandler_t to) {
  struct sigaction current;
  if (sigaction(number, nullptr, &current) == 0 && current.sa_handler == from) signal(number, to);
}

}  // namespace

void PrepareSignals() {
  Replace(SIGCHLD, SIG_IGN, SIG_DFL);
  Replace(SIGPIPE, SIG_DFL, SIG_IGN);
  Replace(SIGXFSZ, SIG_DFL, SIG_IGN);
}

}  // namespace Tarvo::Platform
