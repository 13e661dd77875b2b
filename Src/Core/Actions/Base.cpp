// Construction, properties, identity, storage and scripts. The other sources of the class are Tree.cpp,
// Editing.cpp, Execution.cpp, Messages.cpp and Expansion.cpp.
#include "Actions/Base.h"

#include <algorithm>

#include "Actions/ActionScript.h"
#include "Actions/BreakPoint.h"
#include "Actions/OutputMonitor.h"
#include "Actions/Service.h"
#include "Actions/StatusMessage.h"
#include "Utils/Host.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQAction::Describe(TClass<TKQAction, TSerializableObject>& c) {
  c.Property("ID", &TKQAction::GetObjectID, &TKQAction::SetObjectID);
  c.Property("ActionTypeID", &TKQAction::FActionTypeID, &TKQAction::SetActionTypeID);
  c.Property("Description", &TKQAction::GetDescription, &TKQAction::SetDescription)
      .Stored(&TKQAction::IsDescriptionStored);
  c.Property("IgnoreFailure", &TKQAction::GetIgnoreFailure, &TKQAction::SetIgnoreFailure).Default(false);
  c.Property("Condition", &TKQAction::GetCondition);
  c.Property("Enabled", &TKQAction::FEnabled).Default(true);
  c.Property("Locked", &TKQAction::FLocked).Default(false);
  c.Property("NodeCollapsed", &TKQAction::FNodeCollapsed).NotStored();
  c.Property("ActionLogTitle", &TKQAction::GetActionLogTitle, &TKQAction::SetActionLogTitle)
      .Stored(&TKQAction::IsActionLogTitleStored);
  c.Property("PauseInterval", &TKQAction::FPauseInterval, &TKQAction::SetPauseInterval).Default(0);
  c.Property("ChildActionCount", &TKQAction::GetChildActionCount);
  c.Property("HasChildActions", &TKQAction::GetHasChildActions);
  c.Property("ActionName", &TKQAction::GetActionName);
  c.Property("ActionComment", &TKQAction::FActionComment);
  c.Property("SuppressStatusMessages", &TKQAction::FSuppressStatusMessages).Default(false);
  c.Property("LogToVariable", &TKQAction::FLogToVariable).OfType("TVariableName");
  c.Property("MaxRetryAttempts", &TKQAction::FMaxRetryAttempts).Default(0);
  c.Property("RetryPauseInterval", &TKQAction::FRetryPauseInterval).Default(1000);
  c.Property("ExpandActionLogTitle", &TKQAction::FExpandActionLogTitle).Default(true);
  c.Property("ActionTextColor", &TKQAction::FActionTextColor).Default(0).Forced();
  c.Property("ActionDescription", &TKQAction::GetFormattedDescription, &TKQAction::IgnoreText)
      .NotStored()
      .Forced();
  c.Property("InstanceID", &TKQAction::GetInstanceID);
  c.Property("LogActionProperties", &TKQAction::FLogActionProperties).Default(false);
  c.Property("HideActionFromLog", &TKQAction::FHideActionFromLog).Default(false);
  c.Property("ActionPackage", &TKQAction::GetActionPackage);
  c.Property("ErrorCount", &TKQAction::GetErrorCount);
  c.Property("Errors", &TKQAction::GetErrors);
  c.Property("TimedOut", &TKQAction::GetTimedOut);
  c.Property("RetryCount", &TKQAction::GetRetryCount);

  // For scripts only.
  c.Method("SendLogMessage", &TKQAction::SendMessage).Parameters({"Text", "StatusTag"}).Optional(1);
  c.Method("LogInfo", &TKQAction::LogInfo).Parameters({"Text"});
  c.Method("LogSuccess", &TKQAction::LogSuccess).Parameters({"Text"});
  c.Method("LogWarning", &TKQAction::LogWarning).Parameters({"Text"});
  c.Method("LogError", &TKQAction::LogError).Parameters({"Text"});
  c.Method("LogDebug", &TKQAction::LogDebug).Parameters({"Text"});
  c.Method("Echo", &TKQAction::LogInfo).Parameters({"Text"});
  c.Method("StartMessageGroup", &TKQAction::StartMessageGroup).Parameters({"Name", "GroupType", "StatusTag"});
  c.Method("EndMessageGroup", static_cast<void (TKQAction::*)()>(&TKQAction::EndMessageGroup));
  c.Method("IsInMessageGroup", &TKQAction::IsInMessageGroup);
  c.Method("SendProgress", &TKQAction::SendProgress).Parameters({"Text", "Percent"});
  c.Method("SendIntegerMetric", &TKQAction::SendMetricInt)
      .Parameters({"Category", "Name", "Value", "Singleton"});
  c.Method("SendStringMetric", &TKQAction::SendMetricString)
      .Parameters({"Category", "Name", "Value", "Singleton"});
  c.Method("SetLogTitle", &TKQAction::SetLogTitle).Parameters({"Title"});
  c.Method("Sleep", &TKQAction::SleepFromScript).Parameters({"Milliseconds"});

  c.Method("ExpandExpression", &TKQAction::ExpandExpressionFromScript)
      .Parameters({"Text", "RaiseExceptions"})
      .Optional(1);
  c.Method("SafeExpandExpression", &TKQAction::SafeExpandExpression).Parameters({"Text", "RaiseExceptions"});
  c.Method("ExpandExpressionDefaults", &TKQAction::ExpandExpressionDefaults)
      .Parameters({"Text", "RaiseExceptions"});
  c.Method("GetVariableValue", &TKQAction::GetVariableValue).Parameters({"Name"});
  c.Method("GetVariableAsString", &TKQAction::GetVariableAsString).Parameters({"Name"});
  c.Method("GetVariableType", &TKQAction::GetVariableType).Parameters({"Name"});
  c.Method("GetVariableDefaultValue", &TKQAction::GetVariableDefaultValue).Parameters({"Name"});
  c.Method("SetVariableDefaultValue", &TKQAction::SetVariableDefaultValue).Parameters({"Name", "Value"});
  c.Method("SetVariable", &TKQAction::SetVariable).Parameters({"Name", "Value"});
  c.Method("EncryptString", &TKQAction::EncryptString).Parameters({"Value", "Key"}).Optional(1);
  c.Method("DecryptString", &TKQAction::DecryptString).Parameters({"Value", "Key"}).Optional(1);

  c.Method("Parent", &TKQAction::GetParent);
  c.Method("ChildActions", &TKQAction::GetChildAction).Parameters({"Index"});
  c.Method("GetActionByOriginalID", &TKQAction::GetActionByOriginalID).Parameters({"ID"});
  c.Method("GetScriptByName", &TKQAction::GetScriptFromScript).Parameters({"Name"});
}

void TKQAction::SleepFromScript(int milliseconds) { Wait(std::chrono::milliseconds(milliseconds)); }

QString TKQAction::ExpandExpressionFromScript(const QString& value, const TVariant& raiseExceptions) {
  return ExpandExpression(value, raiseExceptions.IsEmptyOrNull() || raiseExceptions.ToBoolean());
}

std::shared_ptr<TBuildScript> TKQAction::GetScriptFromScript(const QString& name) {
  return GetScriptByName(name);
}

TKQAction::TKQAction() = default;

TKQAction::~TKQAction() {
  RunInDestructor(
      [this] { Assert(FActionStatus != TKQActionStatus::bsRunning, "A running action is destroyed"); });
}

// Texts and settings.

QString TKQAction::GetActionName() const { return GetClass().GetTitle(); }

QString TKQAction::GetDescription() const {
  return FUserDescription.isEmpty() ? GetFormattedDescription() : FUserDescription;
}

void TKQAction::SetDescription(const QString& description) {
  FUserDescription = SameLetters(description, GetFormattedDescription()) ? QString() : description;
}

bool TKQAction::IsDescriptionStored() const {
  return !FUserDescription.isEmpty() && FUserDescription != GetFormattedDescription();
}

QString TKQAction::GetActionLogTitle() const {
  return FCustomLogTitle.isEmpty() ? GetDescription() : FCustomLogTitle;
}

void TKQAction::SetActionLogTitle(const QString& title) {
  FCustomLogTitle = title == GetDescription() ? QString() : title;
  if (const auto context = GetActionContext())
    context->SendSetActionLogTitleMessage(*this, GetExpandedLogTitle());
}

bool TKQAction::IsActionLogTitleStored() const {
  return !FCustomLogTitle.isEmpty() && FCustomLogTitle != GetDescription();
}

void TKQAction::SetPauseInterval(quint32 milliseconds) {
  FPauseInterval = std::min(milliseconds, 5u * 60 * 60 * 1000);
}

bool TKQAction::GetCanIgnoreFailure() const {
  return GetActionType() != TKQActionType::atRunActionListAction;
}

bool TKQAction::IsHiddenFromLog() const {
  const auto parent = GetParent();
  return FHideActionFromLog || (parent && parent->FHideActionFromLog);
}

int TKQAction::GetImageIndex() const {
  if (FImageIndex) return *FImageIndex;
  const auto type = ActionService().FindType(*this);
  return type ? type->ImageIndex : -1;
}

QString TKQAction::GetActionPackage() const {
  const auto type = ActionService().FindType(*this);
  return type ? type->Package : QString();
}

// Identity.

void TKQAction::SetObjectID(const QString& id) {
  if (!FOriginalActionID && !GetObjectStates().Contains(TObjectState::osReading))
    FOriginalActionID = GetObjectID();
  TSerializableObject::SetObjectID(id);
}

void TKQAction::ResetID() {
  FOriginalActionID = GetObjectID();
  TSerializableObject::ResetID();
}

void TKQAction::ResetAllIDs() {
  TSerializableObject::ResetAllIDs();
  FOriginalActionID.reset();
}

void TKQAction::RestoreID() {
  TSerializableObject::SetObjectID(GetOriginalActionID());
  TSerializableObject::RestoreID();
}

QString TKQAction::GetOriginalActionID() const {
  return FOriginalActionID ? *FOriginalActionID : GetObjectID();
}

QString TKQAction::GetInstanceID() const { return GetObjectID() + QString::number(GetRunCount()); }

QString TKQAction::GetParentActionID() const {
  const auto parent = GetParent();
  return parent && parent->GetParent() ? parent->GetObjectID() : QString();
}

QString TKQAction::GetEffectiveLockID() const {
  const QString id = GetObjectLockID();
  return id.isEmpty() ? GetObjectID() : id;
}

// Storage.

void TKQAction::GetChildren(const TSerializeChildProc& proc) const {
  TSerializableObject::GetChildren(proc);
  for (const auto& child : FChildActions) proc(*child);
  for (const auto& script : FScripts)
    if (!script->IsBlank()) proc(*script);
  for (const auto& monitor : FOutputMonitors) proc(*monitor);
}

void TKQAction::AddChildObject(const std::shared_ptr<TSerializableObject>& child) {
  TSerializableObject::AddChildObject(child);
  if (const auto action = std::dynamic_pointer_cast<TKQAction>(child))
    action->SetParent(Self(*this));
  else if (const auto script = std::dynamic_pointer_cast<TBuildScript>(child))
    AddChildScript(script);
  else if (const auto monitor = std::dynamic_pointer_cast<TKQActionOutputMonitor>(child))
    FOutputMonitors.push_back(monitor);
}

void TKQAction::Loaded() {
  TSerializableObject::Loaded();
  FOriginalActionID.reset();
  FImageIndex.reset();
}

// Scripts. An action has an object for each of its events, but only once somebody asks for them or one of
// them is read.

const std::vector<std::shared_ptr<TBuildScript>>& TKQAction::GetScripts() const {
  if (FScripts.empty()) {
    TStringList names;
    AddActionScripts(names);
    for (const QString& name : names) FScripts.push_back(NewScript(name));
  }
  return FScripts;
}

void TKQAction::AddActionScripts(TStringList& names) const {
  names.push_back(u"Condition"_s);
  if (IsComment()) return;
  names.insert(names.end(), {u"BeforeAction"_s, u"AfterAction"_s, u"OnStatusMessage"_s, u"OnRetry"_s});
}

std::shared_ptr<TBuildScript> TKQAction::NewScript(const QString& name) {
  const auto script = New<TBuildScript>();
  script->SetName(name);
  return script;
}

std::shared_ptr<TBuildScript> TKQAction::AddScript(const QString& name) {
  if (const auto script = GetScriptByName(name)) return script;
  return FScripts.emplace_back(NewScript(name));
}

// A file from elsewhere may have a name in another letter case: then both scripts stay.
void TKQAction::AddChildScript(const std::shared_ptr<TBuildScript>& script) {
  if (IsComment()) return;
  GetScripts();
  const auto same = std::ranges::find(FScripts, script->GetName(), &TBuildScript::GetName);
  if (same != FScripts.end())
    *same = script;
  else
    FScripts.push_back(script);
}

std::shared_ptr<TBuildScript> TKQAction::GetScriptByName(QStringView name) const {
  for (const auto& script : GetScripts())
    if (SameLetters(script->GetName(), name)) return script;
  return nullptr;
}

std::shared_ptr<TBuildScript> TKQAction::GetCondition() const { return GetScriptByName(u"Condition"); }

std::shared_ptr<const TBuildScript> TKQAction::GetScriptToRun(QStringView name) const {
  for (const auto& script : FScripts)
    if (SameLetters(script->GetName(), name)) return script->IsBlank() ? nullptr : script;
  return nullptr;
}

bool TKQAction::ActionHasScript() const {
  return std::ranges::any_of(FScripts, [](const auto& script) {
    return !script->IsBlank() && !SameLetters(script->GetName(), u"Condition");
  });
}

bool TKQAction::ActionHasCondition() const { return GetScriptToRun(u"Condition") != nullptr; }

void TKQAction::SetDefaultScriptLang(const QString& language) {
  for (const auto& script : GetScripts()) script->SetScriptLanguage(language);
}

void TKQAction::InitialiseScriptParams(const TBuildScript& script, TScriptParams& params) const {
  using enum TScriptParamType;
  static const struct {
    QStringView Event;
    TScriptParams Params;
  } events[] = {
      {u"BeforeAction", {{u"Action"_s}, {u"SkipAction"_s, ptVar, u"Boolean"_s}}},
      {u"AfterAction",
       {{u"Action"_s}, {u"ActionResult"_s, ptVar, u"Boolean"_s}, {u"Continue"_s, ptVar, u"Boolean"_s}}},
      {u"OnStatusMessage",
       {{u"Action"_s}, {u"StatusMessage"_s, ptConst, TypeName<TActionStatusMessageScriptImpl>()}}},
      {u"OnRetry", {{u"Action"_s}, {u"CurrentRetry"_s}, {u"AllowRetry"_s, ptVar, u"Boolean"_s}}}};
  for (const auto& event : events)
    if (SameLetters(script.GetName(), event.Event)) params = event.Params;
}

void TKQAction::CreateBreakPoint() {
  FBreakPoint = std::make_shared<TActionBreakPoint>();
  FBreakPoint->ActionID = GetObjectID();
}

}  // namespace Tarvo
