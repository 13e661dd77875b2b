// Events that threads wait for.
#pragma once

#include <chrono>
#include <optional>

namespace Tarvo::Platform {

// Stays set until it is reset. Any thread may call anything at any time.
class TEvent {
 public:
  TEvent();  // raises std::system_error when the process may open nothing more
  ~TEvent();
  TEvent(const TEvent&) = delete;
  TEvent& operator=(const TEvent&) = delete;

  void Set();
  void Reset();
  // Answers whether the event was set in time; without a time-out there is no limit.
  bool Wait(std::optional<std::chrono::milliseconds> timeOut) const;

  // For a wait together with sockets: a descriptor that is readable while the event is set.
  int GetDescriptor() const { return FDescriptor; }

 private:
  int FDescriptor;
};

}  // namespace Tarvo::Platform
