#include "Stepping/RunState.h"

namespace Tarvo {

bool TRunState::CanStepInto() const {
  if (!CanStepOver()) return false;
  const TKQActionType type = NextAction->Type;
  return type == TKQActionType::atAsyncAction || type == TKQActionType::atRunActionListAction ||
         type == TKQActionType::atIncludeProjectAction;
}

bool TRunState::CanPause() const {
  const auto& action = CurrentAction ? CurrentAction : NextAction;
  return IsActive() && !(action && action->Type == TKQActionType::atAsyncAction);
}

// Before the next action begins, the condition of its breakpoint may run.
bool TRunState::CanTerminateAction() const {
  if (CurrentAction) return CurrentAction->CanTerminate || CurrentAction->RunsScript;
  return NextAction && NextAction->RunsScript;
}

TSummaryState::TSummaryState(const TRunState& state)
    : CanTerminateAction(state.CanTerminateAction()),
      CanSkipPauseInterval(state.CanSkipPauseInterval()),
      CanPause(state.CanPause()),
      CanRun(state.CanRun()),
      CanStepOver(state.CanStepOver()),
      CanStepInto(state.CanStepInto()),
      CanStop(state.CanStop()),
      IsStopped(state.Activity == TTargetState::asStopped),
      IsRunning(state.Activity == TTargetState::asRunning),
      IsWaiting(state.Activity == TTargetState::asPaused),
      Halts(state.Halts) {}

}  // namespace Tarvo
