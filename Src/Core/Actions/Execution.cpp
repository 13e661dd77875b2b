// How the engine runs an action: start, attempts, pause, end, and where the run goes from there.
#include "Actions/ActionScript.h"
#include "Actions/Base.h"
#include "Actions/OutputMonitor.h"
#include "Actions/Run.h"
#include "Utils/Host.h"
#include "Utils/MainThread.h"

namespace Tarvo {

bool TKQAction::TRun::WaitUntil(std::chrono::milliseconds time, const std::function<bool()>& condition) {
  bool holds = false;
  TMainThread::WaitFor([&] {
    std::unique_lock lock(FMutex);
    holds = FChanged.wait_for(lock, time, condition);
  });
  return holds;
}

// The run as a whole.

void TKQAction::StartAction(const std::shared_ptr<IKQActionContext>& context) {
  Assert(context != nullptr, "An action starts without a context");
  FShared.Lock()->Run = std::make_shared<TRun>(context);
  SetActionStatus(TKQActionStatus::bsReady);
  SetRunCount(GetRunCount() + 1);
  ResetOutputMonitors();
}

void TKQAction::EndAction() { const auto run = std::exchange(FShared.Lock()->Run, nullptr); }

bool TKQAction::DoExecute() {
  const auto run = GetRun();
  if (!run) throw EException(u"FContext is nil in DoExecute"_s);
  if (run->IsStopped()) return false;

  SetActionStatus(TKQActionStatus::bsRunning);
  bool result = false;
  try {
    BeginLogToVariable(*run);
    CheckActionLogTitle();
    DoLogActionProperties();
    result = ExecuteWithRetries(*run);
    result = StoreLogToVariable(*run) && result && !run->IsStopped() && !run->StatusScriptFailed;
    SetFinalStatus(result);
    if (GetActionStatus() != TKQActionStatus::bsError) result = PauseAfterRun(*run) && result;
  } catch (...) {
    result = false;
    LogUnhandledException(CurrentExceptionMessage());
    SetActionStatus(TKQActionStatus::bsError);
  }
  return result;
}

void TKQAction::SetFinalStatus(bool result) {
  using enum TKQActionStatus;
  const TKQActionStatus status = GetActionStatus();
  if (!result)
    SetActionStatus(FIgnoreFailure ? bsErrorIgnored : bsError);
  else if (status != bsSkipped && status != bsCompletedSkipped)
    SetActionStatus(bsCompleted);
}

void TKQAction::LogUnhandledException(const QString& message) {
  LogError(u"An Unhandled Exception occured in Action : "_s + GetDescription());
  LogError(message);
  LogError(u"Please report this error to the support of this program."_s);
  const QString stack = GetStackTrace();
  if (!stack.isEmpty()) LogError(stack);
}

// Attempts.

bool TKQAction::ExecuteWithRetries(TRun& run) {
  const bool isRetriedAsBlock = GetActionType() == TKQActionType::atTryAction;
  if (!isRetriedAsBlock) FRetryCount = 0;
  bool result = InternalExecute(run);
  while (!result && !isRetriedAsBlock && run.CanGoOn() && IsRetryAllowed()) {
    ++FRetryCount;
    LogWarning(Format(u"Retrying action (%d of %d)...", FRetryCount, FMaxRetryAttempts));
    if (!run.Wait(std::chrono::milliseconds(FRetryPauseInterval))) break;
    ResetOutputMonitors();
    result = InternalExecute(run);
  }
  return result;
}

bool TKQAction::InternalExecute(TRun& run) {
  if (!run.CanGoOn()) return false;
  FShared.Lock()->Errors.clear();
  bool result = false;
  try {
    try {
      BeforeActionExecute();
      result = Execute();
    } catch (...) {
      AfterExecute(false);
      throw;
    }
    AfterExecute(result);
  } catch (const EFailAction& error) {
    LogError(error.GetMessage());
    result = false;
  }
  const TWorkScope scope(*this, TWorkScope::Monitors);
  for (const auto& monitor : FOutputMonitors) result = monitor->GetResult(*this, result);
  return result;
}

bool TKQAction::IsRetryAllowed() {
  if (FRetryCount >= FMaxRetryAttempts) return false;
  const auto script = GetScriptToRun(u"OnRetry");
  if (!script) return true;
  TScriptCall call(*this, script);
  call.SetValue(u"CurrentRetry", qint32(FRetryCount + 1));
  call.SetValue(u"AllowRetry", true);
  if (!ExecuteScript(call)) throw EException(u"OnRetry script failed to compile."_s);
  return call.GetValue(u"AllowRetry").ToBoolean();
}

void TKQAction::ResetOutputMonitors() {
  for (const auto& monitor : FOutputMonitors) monitor->Reset();
}

// False when the action is terminated meanwhile.
bool TKQAction::PauseAfterRun(TRun& run) {
  if (FPauseInterval == 0 || run.IsEnded()) return true;
  run.BeginPause();
  run.Context->SendActionPausingMessage(*this);
  run.WaitForEndOfPause(std::chrono::milliseconds(FPauseInterval));
  run.EndPause();
  run.Context->SendActionContinuingMessage(*this);
  if (!run.IsTerminated()) return true;
  LogError(u"Action Terminated."_s);
  SetActionStatus(TKQActionStatus::bsError);
  return false;
}

// Requests from other threads. The flag is set before the message is sent, since a script may see that one.

void TKQAction::StopSignalled() {
  const auto run = GetRun();
  if (!run) return;
  run->Stop();
  LogError(u"Stop signalled."_s);
}

void TKQAction::TerminateAction() {
  const auto run = GetRun();
  if (!run) return;
  run->Terminate();
  LogError(u"Terminating..."_s);
}

void TKQAction::SkipPause() {
  if (const auto run = GetRun()) run->SkipPause();
}

bool TKQAction::GetIsPausingAfterRun() const {
  const auto run = GetRun();
  return run && run->IsPausing();
}

bool TKQAction::GetCanTerminate() const { return FCanTerminate || GetIsPausingAfterRun(); }

void TKQAction::SetCanTerminate(bool canTerminate) {
  if (FCanTerminate.exchange(canTerminate) == canTerminate) return;
  const auto run = GetRun();
  if (const auto callback = run ? run->CanTerminateChanged.Get() : nullptr) callback(canTerminate);
}

void TKQAction::SetCanTerminateChanged(TCanTerminateChangedCallback callback) {
  if (const auto run = GetRun()) run->CanTerminateChanged.Set(std::move(callback));
}

bool TKQAction::IsStopSignalled() const {
  const auto run = GetRun();
  return run && run->IsStopped();
}

bool TKQAction::IsTerminated() const {
  const auto run = GetRun();
  return run && run->IsTerminated();
}

bool TKQAction::Wait(std::chrono::milliseconds time) {
  const auto run = GetRun();
  return run && run->Wait(time);
}

std::stop_token TKQAction::GetTerminateToken() const {
  const auto run = GetRun();
  return run ? run->GetTerminateToken() : std::stop_token();
}

// The state, which an injected action shows too.

void TKQAction::SetActionStatus(TKQActionStatus status) {
  FActionStatus = status;
  if (FInjectedAction) FInjectedAction->SetActionStatus(status);
}

void TKQAction::SetRunCount(int count) {
  FRunCount = count;
  if (FInjectedAction) FInjectedAction->SetRunCount(count);
}

QString TKQAction::GetStatusText() const {
  using enum TKQActionStatus;
  switch (GetActionStatus()) {
    case bsBreak:
      return u"Paused"_s;
    case bsRunning:
      return u"Running"_s;
    case bsSkipped:
    case bsCompletedSkipped:
      return u"Skipped"_s;
    case bsCompleted:
      return GetRunCount() < 2 ? u"Completed"_s : u"Completed x "_s + QString::number(GetRunCount());
    case bsError:
      return u"Error"_s;
    case bsErrorIgnored:
      return u"Error Ignored"_s;
    default:
      return {};
  }
}

// Where the run goes next.

std::shared_ptr<TKQAction> TKQAction::GetNextAction(const std::shared_ptr<IKQActionContext>& context,
                                                    TKQAction& action) {
  using enum TKQActionStatus;
  using enum TKQNextAction;
  const TKQActionStatus status = GetActionStatus();
  if (!FEnabled || (status != bsReady && status != bsRunning && status != bsCompleted))
    return GetNextActionOfParent(context);

  const bool isBeforeChildren = &action == this;
  if (!isBeforeChildren) {
    const int index = GetChildActionIndexOf(action);
    if (index < 0) return nullptr;
    if (const auto sibling = GetRunableChild(size_t(index) + 1)) return sibling;
  }

  TKQNextAction next = isBeforeChildren ? naFirstChild : naDelegateToParent;
  {
    const TRunForAnswer run(*this, context);
    GetNextActionSource(isBeforeChildren ? TKQNextActionSourceState::nsBeforeChildren
                                         : TKQNextActionSourceState::nsAfterChildren,
                        next);
  }
  switch (next) {
    case naNone:
      return nullptr;
    case naSelf:
      return Self(*this);
    case naParentNextSibling:
      return GetNextSiblingOfParent(context);
    case naFirstChild:
      if (const auto child = GetRunableChild(0)) return child;
      [[fallthrough]];
    case naDelegateToParent:
      return GetNextActionOfParent(context);
  }
  return nullptr;
}

std::shared_ptr<TKQAction> TKQAction::GetFirstExecutableChildAction() const { return GetRunableChild(0); }

std::shared_ptr<TKQAction> TKQAction::GetRunableChild(size_t from) const {
  for (size_t i = from; i < FChildActions.size(); ++i)
    if (FChildActions[i]->GetIsRunable()) return FChildActions[i];
  return nullptr;
}

std::shared_ptr<TKQAction> TKQAction::GetNextActionOfParent(
    const std::shared_ptr<IKQActionContext>& context) {
  const auto parent = GetParent();
  return parent ? parent->GetNextAction(context, *this) : nullptr;
}

std::shared_ptr<TKQAction> TKQAction::GetNextSiblingOfParent(
    const std::shared_ptr<IKQActionContext>& context) {
  const auto parent = GetParent();
  Assert(parent && !parent->GetIsRootAction(), "Only an action below another one can leave that one");
  for (auto sibling = parent->GetNextSibling(); sibling; sibling = sibling->GetNextSibling())
    if (sibling->GetEnabled() && !sibling->IsComment()) return sibling;
  return parent->GetNextActionOfParent(context);
}

}  // namespace Tarvo
