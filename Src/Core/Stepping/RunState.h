// What a run does, and what a host may ask of it now.
#pragma once

#include <optional>

#include "Actions/Types.h"
#include "Stepping/Types.h"

namespace Tarvo {

// What the state needs to know of an action.
struct TActionFacts {
  TKQActionType Type = TKQActionType::atStandardAction;
  bool CanTerminate = false;  // by itself
  bool RunsScript = false;
  bool CanSkipPause = false;  // it pauses after its run
};

struct TRunState {
  TTargetState Activity = TTargetState::asStopped;
  int Halts = 0;                              // of the run so far
  std::optional<TActionFacts> CurrentAction;  // while it executes
  std::optional<TActionFacts> NextAction;

  bool IsHalted() const { return Activity == TTargetState::asStopped || Activity == TTargetState::asPaused; }
  bool IsActive() const {
    return Activity == TTargetState::asStepping || Activity == TTargetState::asRunning;
  }

  bool CanRun() const { return IsHalted(); }
  bool CanStepOver() const { return IsHalted() && NextAction; }
  bool CanStepInto() const;  // only into actions that run other lists
  bool CanPause() const;     // not while parallel threads run
  bool CanStop() const { return Activity != TTargetState::asStopped; }
  bool CanTerminateAction() const;  // also as long as it runs a script
  bool CanSkipPauseInterval() const { return IsActive() && CurrentAction && CurrentAction->CanSkipPause; }
};

// The same for hosts, which enable their commands by it.
struct TSummaryState {
  TSummaryState() = default;
  explicit TSummaryState(const TRunState& state);

  bool CanTerminateAction = false;
  bool CanSkipPauseInterval = false;
  bool CanPause = false;
  bool CanRun = true;
  bool CanStepOver = false;
  bool CanStepInto = false;
  bool CanStop = false;
  bool IsStopped = true;
  bool IsRunning = false;
  bool IsWaiting = false;  // paused
  int Halts = 0;           // of the run so far: a step can be over before anybody sees it go on

  bool operator==(const TSummaryState&) const = default;
};

}  // namespace Tarvo
