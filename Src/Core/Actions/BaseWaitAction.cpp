#include "Actions/BaseWaitAction.h"

#include <algorithm>

#include "Actions/ActionScript.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

using std::chrono::milliseconds;
using std::chrono::seconds;

void TBaseWaitAction::Describe(TClass<TBaseWaitAction, TKQAction>& c) {
  c.Property("EnableTimeout", &TBaseWaitAction::FEnableTimeout);
  c.Property("PollInterval", &TBaseWaitAction::FPollInterval);
  c.Property("Timeout", &TBaseWaitAction::FTimeout);
  c.Property("FailIfTimedOut", &TBaseWaitAction::FFailIfTimedOut);

  c.Event("OnSucceeded", {{"Seconds"}});
  c.Event("OnTimedOut", {{"Seconds"}, ByReference("Fail", "Boolean")});
}

TBaseWaitAction::TBaseWaitAction() { SetCanTerminate(true); }

void TBaseWaitAction::GetNextActionSource(TKQNextActionSourceState state, TKQNextAction& next) {
  TKQAction::GetNextActionSource(state, next);
  if (FTimedOut) next = TKQNextAction::naDelegateToParent;
}

QString TBaseWaitAction::DescribeElapsedTime(seconds time) {
  constexpr struct {
    int Seconds, Limit;  // the unit counts below the limit
    QStringView Name;
  } units[] = {{1, 120, u" second"}, {60, 120 * 60, u" minute"}, {3600, 24 * 3600, u" hour"}};
  const auto describe = [](qint64 number, QStringView unit) {
    return Format(number == 1 ? u"%d%s" : u"%d%ss", number, unit);
  };
  for (const auto& unit : units)
    if (time.count() < unit.Limit) return describe(time.count() / unit.Seconds, unit.Name);
  return describe(time.count() / (24 * 3600), u" day");
}

bool TBaseWaitAction::Execute() {
  FTimedOut = false;
  if (!Attempt(u"An error occured while preparing to wait : "_s, [this] { InitialiseWaitFunction(); }))
    return false;
  FStartTime = std::chrono::steady_clock::now();
  SendProgress(u"Waiting..."_s, 0);

  bool result = false;
  if (!Attempt(u"An error occured while waiting : "_s, [&] { result = WaitAndReport(); })) {
    SendProgress(u"Error"_s, 0);
    result = false;
  }
  FinalizeWaitFunction();
  return result;
}

seconds TBaseWaitAction::GetElapsedTime() const {
  return std::chrono::duration_cast<seconds>(std::chrono::steady_clock::now() - FStartTime);
}

bool TBaseWaitAction::WaitAndReport() {
  bool result = WaitForCondition();
  if (FTimedOut) result = HandleTimeOut();

  const auto report = [this](const QString& what) {
    LogInfo(what + u" after "_s + DescribeElapsedTime(GetElapsedTime()));
  };
  if (IsTerminated() || IsStopSignalled()) {
    const QString what = IsTerminated() ? u"Terminated"_s : u"Stopped"_s;
    report(what);
    SendProgress(what, 0);
  }
  if (!result || FTimedOut) return result;
  report(u"Continuing"_s);
  return CallOnSucceeded();
}

// Ends with the condition, the time-out, a stop or a termination.
bool TBaseWaitAction::WaitForCondition() {
  const seconds timeOut(FTimeout);
  for (int polls = 0; !ExecuteWaitFunction(); ++polls) {
    seconds elapsed = GetElapsedTime();
    if (FTimedOut) return false;
    milliseconds pause = std::max<milliseconds>(seconds(FPollInterval), milliseconds(100));
    if (FEnableTimeout) pause = std::min(pause, std::max<milliseconds>(timeOut - elapsed, milliseconds(100)));
    if (!Wait(pause)) return false;

    elapsed = GetElapsedTime();
    int percent = 0;
    if (FEnableTimeout) {
      FTimedOut = elapsed >= timeOut;
      if (FTimeout > 0) percent = int(elapsed.count() * 100 / FTimeout);
    }
    SendProgress(u"Waiting"_s + QString(polls % 4, u'.'), percent);
  }
  FTimedOut = false;
  return true;
}

bool TBaseWaitAction::HandleTimeOut() {
  const qint64 elapsed = GetElapsedTime().count();
  LogInfo(Format(u"Timed out after %d seconds.", elapsed));
  SendProgress(u"Timed out"_s, 0);
  bool result = !FFailIfTimedOut;
  if (const auto script = GetScriptToRun(u"OnTimedOut")) {
    TScriptCall call(*this, script);
    call.SetValue(u"Seconds", elapsed);
    call.SetValue(u"Fail", !result);
    if (!ExecuteScript(call)) {
      LogError(u"A script error occured executing OnTimedOut"_s);
      result = false;
    } else {
      const TVariant& fail = call.GetValue(u"Fail");
      if (fail.GetKind() != TVariant::TKind::Boolean)
        throw EFailAction(u"Fail parameter must be set to a boolean value"_s);
      result = !fail.ToBoolean();
    }
  }
  if (result)
    LogInfo(u"(Skipping child actions.)"_s);
  else
    LogError(u"(Failing.)"_s);
  return result;
}

bool TBaseWaitAction::CallOnSucceeded() {
  const auto script = GetScriptToRun(u"OnSucceeded");
  if (!script) return true;
  TScriptCall call(*this, script);
  call.SetValue(u"Seconds", qint64(GetElapsedTime().count()));
  if (ExecuteScript(call)) return true;
  LogError(u"A script error occured executing OnSucceeded"_s);
  return false;
}

}  // namespace Tarvo
