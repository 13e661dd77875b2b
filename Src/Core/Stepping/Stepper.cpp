#include "Stepping/Stepper.h"

#include "Project/Interfaces.h"
#include "Stepping/TargetRunner.h"
#include "Utils/MainThread.h"

namespace Tarvo {

namespace {

bool IsPermitted(TSteppingCommand command, const TSummaryState& state) {
  switch (command) {
    case TSteppingCommand::Run:
      return state.CanRun;
    case TSteppingCommand::StepInto:
      return state.CanStepInto || state.CanStepOver;
    case TSteppingCommand::StepOver:
      return state.CanStepOver;
    case TSteppingCommand::Pause:
      return state.CanPause;
    case TSteppingCommand::Stop:
      return true;
    case TSteppingCommand::TerminateAction:
      return state.CanTerminateAction;
    case TSteppingCommand::SkipPauseInterval:
      return state.CanSkipPauseInterval;
  }
  return false;
}

TSteppingMode ModeOf(TSteppingCommand command) {
  return command == TSteppingCommand::StepInto   ? TSteppingMode::SteppingInto
         : command == TSteppingCommand::StepOver ? TSteppingMode::SteppingOver
                                                 : TSteppingMode::None;
}

}  // namespace

TStepper::TStepper(const std::stop_token& runToken) {
  FStopWithRun.emplace(runToken, [this] { SendCommand(TSteppingCommand::Stop); });
}

void TStepper::SendCommand(TSteppingCommand command) {
  TargetUpdated();  // an action may permit more than it did when its state was last read
  auto state = FState.Lock();
  const auto target = state->Targets.empty() ? nullptr : state->Targets.back();
  if (!IsPermitted(command, state->Summary) || state->Stop.stop_requested()) return;
  switch (command) {
    case TSteppingCommand::Run:
    case TSteppingCommand::StepInto:
    case TSteppingCommand::StepOver:
      if (!target || !target->Continue(command)) return;
      state->StepMode = ModeOf(command);
      state->HasCommand = true;
      FCommandGiven.notify_all();
      state.GetLock().unlock();
      TargetUpdated();
      return;
    case TSteppingCommand::Pause:
      state->StepMode = TSteppingMode::None;
      state->HasPauseRequest = true;
      if (target) target->RequestPause();
      state.GetLock().unlock();
      TargetUpdated();
      return;
    default:
      break;
  }
  std::stop_source stop = state->Stop;
  state.GetLock().unlock();  // what follows wakes threads and sends messages
  if (command == TSteppingCommand::TerminateAction && target) target->TerminateAction();
  if (command == TSteppingCommand::SkipPauseInterval && target) target->SkipPause();
  if (command == TSteppingCommand::SkipPauseInterval) return;
  stop.request_stop();
  if (command == TSteppingCommand::Stop && target) target->StopSignalled();
}

void TStepper::BeginRun(TSteppingMode mode) {
  auto state = FState.Lock();
  state->Stop = std::stop_source();
  state->StepMode = mode;
  state->HasCommand = false;
  state->HasPauseRequest = false;
}

void TStepper::SetIdleState(const TSummaryState& idle) { UpdateSummary(&idle); }

void TStepper::PushTarget(const std::shared_ptr<TTargetRunner>& target) {
  Assert(target != nullptr, "Nil target is being pushed on the stack!");
  FState.Lock()->Targets.push_back(target);
}

void TStepper::PopTarget() {
  FState.Lock()->Targets.pop_back();
  TargetUpdated();
}

std::shared_ptr<TTargetRunner> TStepper::PeekTarget() const {
  const auto state = FState.Lock();
  return state->Targets.empty() ? nullptr : state->Targets.back();
}

bool TStepper::TakePauseRequest() { return std::exchange(FState.Lock()->HasPauseRequest, false); }

bool TStepper::WaitForCommand() {
  auto state = FState.Lock();
  state->HasPauseRequest = false;
  // One wait for both, so that no stop is lost between them.
  FCommandGiven.wait(state.GetLock(), state->Stop.get_token(), [&] { return state->HasCommand; });
  state->HasCommand = false;
  return !state->Stop.stop_requested();
}

void TStepper::TargetUpdated() { UpdateSummary(nullptr); }

// Reading and storing is one step, so that no older state replaces a newer one.
void TStepper::UpdateSummary(const TSummaryState* idle) {
  auto state = FState.Lock();
  if (state->Targets.empty() && !idle) return;
  const TSummaryState summary =
      state->Targets.empty() ? *idle : TSummaryState(state->Targets.back()->GetState());
  if (state->Summary == summary) return;
  state->Summary = summary;
  const std::function<void()> listener = state->OnStateChanged;
  state.GetLock().unlock();
  if (listener) listener();
}

std::shared_ptr<IKQApplicationInstance> TStepper::OpenProject(
    const QString& projectFile, const std::shared_ptr<IKQApplicationInstance>& parent, bool useLogFile,
    bool hookNamespace) {
  const auto instance = std::make_shared<std::shared_ptr<IKQApplicationInstance>>();
  if (const auto open = FHooks.Get().OnOpenProject)
    InternalSync([=] { *instance = open(projectFile, parent, useLogFile, hookNamespace); });
  return *instance;
}

bool TStepper::ReleaseProject(const IKQApplicationInstance& instance, const IKQApplicationInstance& parent) {
  const auto released = std::make_shared<bool>(false);
  if (const auto release = FHooks.Get().OnReleaseProject)
    InternalSync([=, file = instance.GetProjectFileName(), parentFile = parent.GetProjectFileName()] {
      *released = release(file, parentFile);
    });
  return *released;
}

void TStepper::ProjectReady(const std::shared_ptr<IKQApplicationInstance>& instance) {
  if (const auto ready = FHooks.Get().OnProjectReady) InternalSync([=] { ready(instance); });
}

void TStepper::InternalSync(const std::function<void()>& method) {
  TMainThread::RunAndWait(method, GetCancellationToken());
}

}  // namespace Tarvo
