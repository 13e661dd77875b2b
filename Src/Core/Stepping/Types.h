// What a run is doing, and what a host may tell it.
#pragma once

#include "Utils/Enums.h"

namespace Tarvo {

enum class TSteppingMode { None, SteppingInto, SteppingOver };

enum class TSteppingCommand { Run, StepOver, StepInto, Pause, Stop, TerminateAction, SkipPauseInterval };

enum class TTargetState {
  asInteruptStopping,
  asInteruptStopped,
  asStopped,
  asStopping,
  asPausing,
  asPaused,
  asStepping,
  asRunning
};

}  // namespace Tarvo
