// What editors and the project's validation ask of an action, and the values that it keeps between runs.
#include <algorithm>

#include <QDate>

#include "Actions/ActionScript.h"
#include "Actions/Base.h"
#include "Actions/ValidationErrors.h"
#include "Project/Interfaces.h"
#include "Utils/Objects/Rtti.h"

namespace Tarvo {

namespace {

void Append(TStringList& list, std::initializer_list<QStringView> items) {
  for (const QStringView item : items) list.push_back(item.toString());
}

std::shared_ptr<IKQProjectInfo> GetProjectInfo(const TKQAction& action) {
  const auto project = action.GetProject();
  return project ? project->GetProjectInfo() : nullptr;
}

}  // namespace

QString TKQAction::GetCopyRight() const {
  return u"Copyright \u00A9 2003-"_s + QString::number(QDate::currentDate().year()) + u" Tarvo"_s;
}

void TKQAction::GetHiddenProperties(TStringList& properties) const {
  Append(properties,
         {u"ActionTypeID", u"NodeCollapsed", u"ChildActionCount", u"IsAction", u"ActionTextColor"});
  if (!GetCanIgnoreFailure()) Append(properties, {u"IgnoreFailure"});
  Append(properties, {u"ImpersonateToken"});
  if (!CanImpersonateUser())
    Append(properties, {u"ImpersonateUser", u"ImpersonateUsername", u"ImpersonatePassword",
                        u"ImpersonateUseNetCredOnly"});
  Append(properties,
         {u"ActionDescription", u"InstanceID", u"OutputMonitors", u"Password", u"Errors", u"ErrorCount"});
}

void TKQAction::GetReadOnlyProperties(TStringList& properties) const {
  Append(properties, {u"ActionPackage"});
}

void TKQAction::GetNonSearchProperties(TStringList& properties) const {
  Append(properties, {u"ActionName", u"Password", u"EncryptedPassword", u"Cookie"});
}

void TKQAction::GetPropertyAlias(TStringList& aliases) const {
  aliases.clear();
  Append(aliases, {u"[Behaviour]",
                   u"Enabled",
                   u"IgnoreFailure=Ignore Failure",
                   u"PauseInterval=Pause Interval",
                   u"MaxRetryAttempts=Retry Attempts",
                   u"RetryPauseInterval=Retry Pause Interval",
                   u"[Run As User]",
                   u"ImpersonateUser=Enable Run As User",
                   u"ImpersonateUserName=Username",
                   u"ImpersonateUseNetCredOnly=Use Network Credentials Only",
                   u"[Logging]",
                   u"ActionLogTitle=Action Log Title",
                   u"ExpandActionLogTitle=Expand Action Log Title",
                   u"LogToVariable=Log To Variable",
                   u"LogActionProperties=Log Action Properties",
                   u"HideActionFromLog=Hide Action From Log",
                   u"SuppressStatusMessages=Suppress Log Messages",
                   u"[Identity]",
                   u"ActionName=Action Name",
                   u"ActionPackage=Package",
                   u"[Description]",
                   u"Description",
                   u"ActionComment=Comment"});
  aliases.push_back(u'[' + GetActionName() + u']');
}

void TKQAction::GetPropertyHelp(TStringList& help) const {
  Append(
      help,
      {u"Description=Describes the purpose of the action.\r\n\r\nClear this property to revert to an "
       u"automatic description.",
       u"ActionComment=Allows you to add documentation to the action instance\r\n\r\nThis property is "
       u"visible in the Runtime tab of the action property page.",
       u"Enabled=Enables/Disables the Action",
       u"IgnoreFailure=If set, failure of the action will be ignored (the action will always be treated as "
       u"if it succeeded.)",
       u"PauseInterval=Interval (ms) to pause after completing action",
       u"MaxRetryAttempts=The number of retry attempts to make if the action fails",
       u"ActionLogTitle=Sets a different title for the action for logging purposes. This title is only ever "
       u"used in the Log.\r\n\r\nClear this property to revert to the Description.",
       u"ExpandActionLogTitle=Expand variables in the Action Log Title",
       u"LogToVariable=Sets the value of the specified variable to the output of the action",
       u"LogActionProperties=Records the properties of the action to the log before the action runs",
       u"HideActionFromLog=Hide the action from the log unless it executes in error",
       u"RetryPauseInterval=The length of time to wait between retries (in ms)",
       u"SuppressStatusMessages=Prevents logging of the action messages",
       u"ActionPackage=The action is loaded from this action package file.",
       u"ActionName=The action name, as shown in the Action Types list."});
}

bool TKQAction::ShowInCodeComplete(const TPropertyInfo& property) const {
  constexpr QStringView never[] = {u"NodeCollapsed", u"ActionTypeID", u"IsAction", u"Enabled"};
  const QString& name = property.GetName();
  return property.GetTypeName() != TypeName<TBuildScript>() &&
         std::ranges::none_of(never, [&name](QStringView other) { return SameLetters(name, other); }) &&
         ShowInCodeCompleteEx(property.GetTypeName(), name);
}

bool TKQAction::ShowInCodeCompleteEx(const QString&, const QString&) const { return true; }

bool TKQAction::InternalValidate(const std::shared_ptr<IKQApplicationInstance>& instance,
                                 TKQActionValidateErrorList& errors, bool validateChildActions) {
  FAppInstance = instance;
  TKQActionValidationError& error = errors.AddActionValidationError(*this);
  bool result = false;
  try {
    result = Validate(error);
  } catch (const std::exception&) {
    error.AddError({}, CurrentExceptionMessage());
  }
  FAppInstance = nullptr;
  if (result) errors.Remove(error);

  if (validateChildActions)
    for (const auto& child : FChildActions)
      if (child->GetEnabled() && !child->InternalValidate(instance, errors, true)) result = false;
  return result;
}

// Values that the project remembers.

void TKQAction::BeforeDeletion() {
  if (const auto info = GetProjectInfo(*this)) info->ActionClearPersistValues(GetOriginalActionID());
}

void TKQAction::RegisterDynamicProperty(const QString& name) {
  if (!GetClass().FindProperty(name))
    throw EException(u"Cannot register dynamic property "_s + name + u". Property does not exist."_s);
  FDynamicProperties.EnsureInList(name);
}

void TKQAction::UnRegisterDynamicProperty(const QString& name) {
  std::erase_if(FDynamicProperties, [&name](const QString& other) { return SameLetters(name, other); });
}

void TKQAction::LoadDynamicProperties() {
  const auto info = GetProjectInfo(*this);
  if (!info) return;
  for (const QString& name : FDynamicProperties) {
    const QString value = info->ActionRetrieveValue(GetOriginalActionID(), name);
    if (!value.isEmpty()) SetPropAsString(*this, GetClass().FindProperty(name), value);
  }
}

bool TKQAction::SaveDynamicProperties() {
  const auto info = GetProjectInfo(*this);
  if (!info || FDynamicProperties.empty()) return true;
  const QString id = GetOriginalActionID();
  if (id.isEmpty()) {
    LogError(u"Unable to persist property : "_s + FDynamicProperties.front() + u" : The action has no ID"_s);
    return false;
  }
  info->ActionPersistValue(id, u"Description"_s, GetDescription());
  for (const QString& name : FDynamicProperties)
    info->ActionPersistValue(id, name, GetPropAsString(*this, GetClass().FindProperty(name)));
  return true;
}

}  // namespace Tarvo
