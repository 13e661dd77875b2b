#include "Platform/Event.h"

#include <algorithm>

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include "Platform/Descriptor.h"

namespace Tarvo::Platform {

TEvent::TEvent() : FDescriptor(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
  if (FDescriptor < 0) Fail();
}

TEvent::~TEvent() { close(FDescriptor); }

void TEvent::Set() { eventfd_write(FDescriptor, 1); }

void TEvent::Reset() {
  eventfd_t count;
  eventfd_read(FDescriptor, &count);
}

bool TEvent::Wait(std::optional<std::chrono::milliseconds> timeOut) const {
  using namespace std::chrono;
  const steady_clock::time_point end = steady_clock::now() + timeOut.value_or(0ms);
  for (;;) {
    const nanoseconds left = std::max<nanoseconds>(end - steady_clock::now(), 0ns);
    const timespec limit{left / 1s, (left % 1s).count()};
    pollfd event{FDescriptor, POLLIN, 0};
    const int found = ppoll(&event, 1, timeOut ? &limit : nullptr, nullptr);
    if (found >= 0 || errno != EINTR) return found > 0;
  }
}

}  // namespace Tarvo::Platform
