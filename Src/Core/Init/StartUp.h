#pragma once

#include <exception>
#include <span>

namespace Tarvo {

// Runs routines in their order, once. When one fails, the same error is raised again by every later Run,
// since what the routines before it did is not undone.
class TStartUp {
 public:
  using TRoutine = void (*)();

  explicit TStartUp(std::span<const TRoutine> routines) : FRoutines(routines) {}
  void Run();
  bool HasStarted() const { return FStarted; }

 private:
  std::span<const TRoutine> FRoutines;
  bool FStarted = false;
  std::exception_ptr FError;
};

}  // namespace Tarvo
