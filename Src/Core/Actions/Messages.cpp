// The way of an action's messages: its output monitors, its script OnStatusMessage, its variable for messages
// and then the log.
#include <algorithm>

#include "Actions/ActionScript.h"
#include "Actions/Base.h"
#include "Actions/OutputMonitor.h"
#include "Actions/Run.h"
#include "Actions/StatusMessage.h"
#include "Utils/ClassInfo.h"
#include "Utils/Rtti.h"
#include "Utils/Strings.h"

namespace Tarvo {

namespace {

void RaiseTag(std::vector<TStatusTag>& groups, TStatusTag tag) {
  if (!groups.empty()) groups.back() = std::max(groups.back(), tag);
}

}  // namespace

void TKQAction::SendMessage(const QString& text, TStatusTag tag) {
  const auto run = GetRun();
  if (!run) return;
  if (tag == TStatusTag::Error) {
    const auto shared = FShared.Lock();
    ++shared->ErrorCount;
    if (!shared->Errors.isEmpty()) shared->Errors += u"\r\n";
    shared->Errors += text;
  }
  if (FSuppressStatusMessages) return;

  QString message = text;
  bool isHidden = false;
  if (!TWorkScope::IsIn(*this, TWorkScope::Monitors)) {
    const TWorkScope scope(*this, TWorkScope::Monitors);
    for (const auto& monitor : FOutputMonitors) {
      bool hide = false;
      monitor->MonitorOutput(*this, message, tag, hide);
      isHidden |= hide;
    }
  }
  if (isHidden) return;
  ProcessStatusMessage(*run, message, tag);
  RaiseTag(run->Log.Lock()->Groups, tag);
}

// A script that fails is left out for the rest of the run.
void TKQAction::ProcessStatusMessage(TRun& run, const QString& text, TStatusTag tag) {
  if (TWorkScope::IsIn(*this, TWorkScope::StatusScript)) return run.Context->SendMessage(*this, text, tag);

  QString message = text, error;
  if (const auto script = run.StatusScriptFailed ? nullptr : GetScriptToRun(u"OnStatusMessage")) {
    const TWorkScope scope(*this, TWorkScope::StatusScript);
    try {
      const auto object = New<TActionStatusMessageScriptImpl>(text, tag);
      TScriptCall call(*this, script);
      call.SetValue(u"StatusMessage", std::shared_ptr<IDispatch>(object));
      if (run.Context->ExecuteScript(call)) {
        message = object->GetMessageText();
        tag = object->GetStatusTag();
      } else {
        error = u"OnStatusMessage script failed to compile."_s;
      }
    } catch (const std::exception&) {
      error = u"Could not execute OnStatusMessage script : "_s + CurrentExceptionMessage();
    }
  }
  {
    const auto log = run.Log.Lock();
    if (log->Variable) *log->Variable += message + u"\r\n"_s;
  }
  run.Context->SendMessage(*this, message, tag);
  if (!error.isEmpty() && !run.StatusScriptFailed.exchange(true)) LogError(error);
}

// Message groups.

void TKQAction::StartMessageGroup(const QString& name, TMessageGroupType type, TStatusTag tag) {
  const auto run = GetRun();
  if (!run || FSuppressStatusMessages) return;
  run->Context->SendStartMessageGroup(*this, name, type, tag);
  run->Log.Lock()->Groups.push_back(tag);
}

void TKQAction::EndMessageGroup(TStatusTag tag) {
  const auto run = GetRun();
  if (!run || !IsInMessageGroup()) return;
  run->Context->SendEndMessageGroup(*this, tag);
  const auto log = run->Log.Lock();
  log->Groups.pop_back();
  RaiseTag(log->Groups, tag);
}

void TKQAction::EndMessageGroup() {
  const auto run = GetRun();
  if (run && IsInMessageGroup()) EndMessageGroup(run->Log.Get().Groups.back());
}

bool TKQAction::IsInMessageGroup() const {
  const auto run = GetRun();
  return run && !run->Log.Lock()->Groups.empty();
}

// What the run shows besides messages.

void TKQAction::SendProgress(const QString& text, int percent) {
  const auto run = GetRun();
  if (!run) return;
  const int shown = std::clamp(percent, 0, 100);
  if (run->LastProgress.exchange(shown) == shown && text.isEmpty()) return;
  run->Context->SendProgress(*this, text, percent);
}

void TKQAction::SendMetricInt(const QString& category, const QString& name, int value, bool singleton) {
  if (const auto context = GetActionContext())
    context->SendMetricInt(*this, category, name, value, singleton);
}

void TKQAction::SendMetricString(const QString& category, const QString& name, const QString& value,
                                 bool singleton) {
  if (const auto context = GetActionContext())
    context->SendMetricString(*this, category, name, value, singleton);
}

void TKQAction::SetLogTitle(const QString& title) {
  if (const auto context = GetActionContext()) context->SendSetLogTitleMessage(title);
}

int TKQAction::GetErrorCount() const { return FShared.Lock()->ErrorCount; }
QString TKQAction::GetErrors() const { return FShared.Lock()->Errors; }

std::shared_ptr<IKQActionContext> TKQAction::GetActionContext() const {
  const auto run = GetRun();
  return run ? run->Context : nullptr;
}

bool TKQAction::ExecuteScript(TScriptCall& call) {
  const auto context = GetActionContext();
  return context && context->ExecuteScript(call);
}

void TKQAction::Synchronize(const std::function<void()>& method) {
  if (const auto context = GetActionContext()) context->Synchronize(method);
}

// What every action does for the log when it starts.

// The engine shows the title; here only its errors count.
void TKQAction::CheckActionLogTitle() {
  if (!FExpandActionLogTitle) return;
  try {
    ExpandExpression(GetActionLogTitle(), true);
  } catch (const std::exception&) {
    LogWarning(u"Expanding log title failed : "_s + CurrentExceptionMessage());
  }
}

void TKQAction::DoLogActionProperties() {
  constexpr qsizetype maxLength = 50;
  if (!FLogActionProperties) return;
  StartMessageGroup(u"Action Properties"_s, TMessageGroupType::gtActionProperties, TStatusTag::Information);
  try {
    TStringList hidden;
    GetHiddenProperties(hidden);
    for (const TPropertyInfo* property : GetClass().GetSortedProperties()) {
      const bool isLogged = property->IsPublished() && !property->IsReadOnly() && !property->IsEncrypted() &&
                            property->IsStored(*this) && !hidden.Contains(property->GetName());
      if (!isLogged) continue;
      QString value = GetPropAsString(*this, property);
      if (value.size() > maxLength) value = value.first(maxLength) + u"..."_s;
      FastReplaceChar(value, u'\r', u' ');
      FastReplaceChar(value, u'\n', u' ');
      LogInfo(property->GetName() + u" = "_s + value);
    }
  } catch (const std::exception&) {
    LogError(u"Error logging action properties: "_s + CurrentExceptionMessage());
  }
  EndMessageGroup(TStatusTag::Information);
}

void TKQAction::BeginLogToVariable(TRun& run) {
  if (!FLogToVariable.isEmpty() && !FSuppressStatusMessages && IsVariableDefined(FLogToVariable))
    run.Log.Lock()->Variable = QString();
}

bool TKQAction::StoreLogToVariable(TRun& run) {
  const auto text = std::exchange(run.Log.Lock()->Variable, std::nullopt);
  if (!text) return true;
  try {
    SetVariable(FLogToVariable, *text);
    return true;
  } catch (const std::exception&) {
    LogError(u"Log to Variable failed : "_s + CurrentExceptionMessage());
    return false;
  }
}

void TKQAction::ShowInLogTitle(const QString& result) {
  if (const auto context = GetActionContext())
    context->SendSetActionLogTitleMessage(*this, Format(u"%s  [ %s ]", GetExpandedLogTitle(), result));
}

}  // namespace Tarvo
