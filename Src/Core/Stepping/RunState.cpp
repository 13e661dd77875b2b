#include "Stepping/RunState.h"

namespace Tarvo {

bool TTargetRunnerState::CanStepInto() const {
  if (!CanStepOver()) return false;
  const TKQActionType type = NextAction->Type;
  return type == TKQActionType::atAsyncAction || type == TKQActionType::atRunActionListAction ||
         type == TKQActionType::atIncludeProjectAction;
}

bool TTargetRunnerState::CanPause() const {
  const auto& action = CurrentAction ? CurrentAction : NextAction;
  return IsActive() && !(action && action->Type == TKQActionType::atAsyncAction);
}

// Before the next action begins, the condition of its breakpoint may run.
bool TTargetRunnerState::CanTerminateAction() const {
  if (CurrentAction) return CurrentAction->CanTerminate || CurrentAction->RunsScript;
  return NextAction && NextAction->RunsScript;
}

TSummaryState::TSummaryState(const TTargetRunnerState& state)
    : CanTerminateAction(state.CanTerminateAction()),
      CanSkipPauseInterval(state.CanSkipPauseInterval()),
      CanPause(state.CanPause()),
      CanRun(state.CanRun()),
      CanStepOver(state.CanStepOver()),
      CanStepInto(state.CanStepInto()),
      CanStop(state.CanStop()),
      IsStopped(state.RunState == TTargetState::asStopped),
      IsRunning(state.RunState == TTargetState::asRunning),
      IsWaiting(state.RunState == TTargetState::asPaused) {}

}  // namespace Tarvo
