#pragma once

#include "Stepping/TargetRunner.h"

namespace Tarvo {

// What is known of the action that a runner is running. Only for the sources of the runner.
struct TTargetRunner::TStep {
  const std::shared_ptr<TKQAction> Action;
  bool IsSkipped = false;
  bool HasSucceeded = false;       // it was executed, and succeeded
  bool GoesOn = true;              // the list does, as if it had succeeded
  bool HasFailedBefore = false;    // in its BeforeAction script
  std::optional<TRunResult> Stop;  // the action stops the run, or what it has called does
};

}  // namespace Tarvo
