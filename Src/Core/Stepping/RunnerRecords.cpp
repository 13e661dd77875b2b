// The records that a runner posts, its own and those that actions ask for.
#include "Actions/Base.h"
#include "Messaging/Messages.h"
#include "Stepping/TargetRunner.h"
#include "Utils/MainThread.h"
#include "Utils/Objects/ClassInfo.h"

namespace Tarvo {

namespace {

// An action of a type that a package defines is known by that type.
QString ClassNameOf(const TKQAction& action) {
  return action.GetActionTypeID().isEmpty() ? action.GetClass().GetName() : action.GetActionTypeID();
}

int ParentInstanceOf(const TKQAction& action) {
  const auto parent = action.GetParent();
  return parent ? parent->GetRunCount() : 0;
}

}  // namespace

// What actions say leaves here, and no text of it with a secret. DependencyRunner.cpp and ProjectTask.cpp
// post what belongs to no action.
template <class T>
void TTargetRunner::Post(T&& record, const TKQAction* action) {
  if (!FChannel->GetEnabled()) return;
  const quint64 changes = TVariableNamespace::GetPasswordChanges();
  if (FPasswordsAsOf != changes) {
    const std::shared_ptr<TVariableNamespace> variables =
        action ? action->GetVariableNameSpace() : FTarget->GetParameters();
    if (FSettings.Run->AddPasswords(FSettings.Project.get(), *variables)) FPasswordsAsOf = changes;
  }
  const auto mask = [this](QString& text) { text = FSettings.Run->Mask(text); };
  if constexpr (requires { record.MessageText; }) mask(record.MessageText);
  if constexpr (requires { record.ActionDescription; }) mask(record.ActionDescription);
  if constexpr (requires { record.ActionLogTitle; }) mask(record.ActionLogTitle);
  if constexpr (requires { record.LogTitle; }) mask(record.LogTitle);
  if constexpr (requires { record.MessageGroupName; }) mask(record.MessageGroupName);
  if constexpr (requires { record.GroupName; }) mask(record.GroupName);
  if constexpr (requires { record.Category; }) mask(record.Category);
  if constexpr (requires { record.Name; }) mask(record.Name);
  if constexpr (requires { record.StringValue; }) mask(record.StringValue);
  FChannel->PostMessage(std::make_shared<const T>(std::move(record)));
}

// Also one that a script has only just got, so that no record knows of it yet.
bool TTargetRunner::HoldsSecret(const QString& text) const {
  if (FPasswordsAsOf != TVariableNamespace::GetPasswordChanges())
    FSettings.Run->AddPasswords(FSettings.Project.get(), *FTarget->GetParameters());
  return FSettings.Run->Mask(text) != text;
}

// The record with what most of them say: which run of which action it is about, in which run of its list.
template <class T>
T TTargetRunner::RecordOf(const TKQAction& action) const {
  T record;
  record.ActionID = action.GetObjectID();
  if constexpr (requires { record.ActionInstance; }) record.ActionInstance = action.GetRunCount();
  if constexpr (requires { record.OriginalActionID; }) record.OriginalActionID = action.GetOriginalActionID();
  if constexpr (requires { record.ActionHidden; }) record.ActionHidden = action.GetHideActionFromLog();
  if constexpr (requires { record.ActionStatus; }) record.ActionStatus = action.GetActionStatus();
  if constexpr (requires { record.TargetCurrentID; }) record.TargetCurrentID = FTarget->GetObjectID();
  if constexpr (requires { record.TargetID; }) record.TargetID = FTarget->GetTargetID();
  if constexpr (requires { record.ActionListInstance; })
    record.ActionListInstance = FTarget->GetRunInstance();
  if constexpr (requires { record.ParentActionID; }) {
    record.ParentActionID = action.GetParentActionID();
    record.ParentActionInstance = ParentInstanceOf(action);
  }
  return record;
}

void TTargetRunner::SendTargetStartMessage() {
  if (FTarget->GetIsPseudoActionList()) return;
  FTarget->IncRunInstance();
  Post(TCoreActionListStartMessage{.TargetCurrentID = FTarget->GetObjectID(),
                                   .TargetID = FTarget->GetTargetID(),
                                   .ActionListInstance = FTarget->GetRunInstance(),
                                   .ActionListName = FTarget->GetListName(),
                                   .ParentActionID = FTarget->GetParentID(),
                                   .ParentActionInstance = FTarget->GetParentInstance(),
                                   .IsAsync = GetIsAsync()});
}

void TTargetRunner::SendTargetEndMessage() {
  LeaveActionsFor(nullptr);
  if (FTarget->GetIsPseudoActionList()) return;
  Post(TCoreActionListEndMessage{.TargetCurrentID = FTarget->GetObjectID(),
                                 .TargetID = FTarget->GetTargetID(),
                                 .ActionListInstance = FTarget->GetRunInstance(),
                                 .ActionListName = FTarget->GetListName(),
                                 .IsAsync = GetIsAsync(),
                                 .ActionListResult = FResult.Success});
}

void TTargetRunner::SendTargetMessage(const QString& text, TStatusTag tag) {
  Post(TCoreTargetStatusMessage{.TargetCurrentID = FTarget->GetObjectID(),
                                .TargetID = FTarget->GetTargetID(),
                                .MessageText = text,
                                .Status = tag,
                                .TargetName = FTarget->GetListName(),
                                .ParentTargetID = FTarget->GetParentID(),
                                .ParentTargetInstance = FTarget->GetParentInstance(),
                                .IsAsync = GetIsAsync()});
}

void TTargetRunner::SendActionStartMessage(const TKQAction& action) {
  FEnded = {};
  auto record = RecordOf<TCoreActionStartMessage>(action);
  record.ActionImageIndex = action.GetImageIndex();
  record.ActionClassName = ClassNameOf(action);
  record.ActionName = action.GetActionName();
  record.ActionDescription = action.GetDescription();
  record.ActionLogTitle = action.GetExpandedLogTitle(record.ActionDescription);
  if (record.ParentActionID.isEmpty() && FTarget->GetIsPseudoActionList())
    if (const auto parent = action.GetParent()) record.ParentActionID = parent->GetObjectID();
  record.TargetInstance = FTarget->GetRunInstance();
  record.IsAsync = GetIsAsync();
  record.IgnoreErrors = action.GetIgnoreFailure();
  Post(std::move(record), &action);
}

void TTargetRunner::SendActionEndMessage(const TKQAction& action, bool result) {
  auto record = RecordOf<TCoreActionEndMessage>(action);
  record.ActionResult = result;
  record.ActionLogTitle = action.GetExpandedLogTitle();
  FEnded = {&action, record.ActionLogTitle};
  if (action.GetActionType() == TKQActionType::atCatchAction &&
      action.GetActionStatus() == TKQActionStatus::bsCompleted)
    record.MessageSubType = TCoreEndActionMessageSubType::msExceptionHandled;
  Post(std::move(record), &action);
}

void TTargetRunner::SendActionChildrenDoneMessage(const TKQAction& action) {
  auto record = RecordOf<TCoreActionChildrenDoneMessage>(action);
  record.ActionResult = action.GetActionStatus() != TKQActionStatus::bsError;
  record.MessageText = FEnded.Action == &action ? FEnded.LogTitle : action.GetExpandedLogTitle();
  record.HasChildErrors = action.GetHasChildErrors();
  Post(std::move(record), &action);
}

void TTargetRunner::SendActionBreakPointMessage(TKQAction& action) {
  action.SetActionStatus(TKQActionStatus::bsBreak);
  Post(TCoreActionBreakPointMessage{.OriginalActionID = action.GetOriginalActionID(),
                                    .TargetID = FTarget->GetTargetID()});
}

void TTargetRunner::SendActionEndBreakPointMessage(const TKQAction& action) {
  Post(TCoreActionEndBreakPointMessage{.OriginalActionID = action.GetOriginalActionID(),
                                       .TargetID = FTarget->GetTargetID()});
}

void TTargetRunner::SendMessage(const TKQAction& action, const QString& text, TStatusTag tag) {
  if (action.GetSuppressStatusMessages()) return;
  auto record = RecordOf<TCoreActionStatusMessage>(action);
  record.ActionClassName = ClassNameOf(action);
  record.Status = tag;
  record.MessageText = text;
  record.ActionIgnoreErrors = action.GetIgnoreFailure();
  Post(std::move(record), &action);
}

void TTargetRunner::SendProgress(const TKQAction& action, const QString& text, int percent) {
  auto record = RecordOf<TCoreActionProgressMessage>(action);
  record.MessageText = text;
  record.Progress = std::clamp(percent, 0, 100);
  Post(std::move(record), &action);
}

void TTargetRunner::SendMetricInt(const TKQAction& action, const QString& category, const QString& name,
                                  int value, bool singleton) {
  auto record = RecordOf<TCoreMetricsDataMessage>(action);
  record.MetricType = TCoreMetricType::mtInt;
  record.IntValue = value;
  record.Singleton = singleton;
  record.Category = category;
  record.Name = name;
  Post(std::move(record), &action);
}

void TTargetRunner::SendMetricString(const TKQAction& action, const QString& category, const QString& name,
                                     const QString& value, bool singleton) {
  auto record = RecordOf<TCoreMetricsDataMessage>(action);
  record.MetricType = TCoreMetricType::mtString;
  record.StringValue = value;
  record.Singleton = singleton;
  record.Category = category;
  record.Name = name;
  Post(std::move(record), &action);
}

void TTargetRunner::SendStartMessageGroup(const TKQAction& action, const QString& name,
                                          TMessageGroupType type, TStatusTag tag) {
  FMessageGroups.Lock()->push_back(name);
  auto record = RecordOf<TCoreActionStartMessageGroupMessage>(action);
  record.MessageGroupType = type;
  record.MessageGroupName = name;
  record.Status = tag;
  Post(std::move(record), &action);
}

void TTargetRunner::SendEndMessageGroup(const TKQAction& action, TStatusTag tag) {
  auto record = RecordOf<TCoreActionEndMessageGroupMessage>(action);
  record.Status = tag;
  {
    auto groups = FMessageGroups.Lock();
    if (!groups->empty()) {
      record.GroupName = groups->back();
      groups->pop_back();
    }
  }
  Post(std::move(record), &action);
}

void TTargetRunner::SendActionGroupEndMessage(const TKQAction& action, bool result) {
  auto record = RecordOf<TCoreActionEndGroupMessage>(action);
  record.ActionResult = result;
  Post(std::move(record), &action);
}

void TTargetRunner::SendActionPausingMessage(const TKQAction& action) {
  FSettings.Run->StateChanged();
  Post(TCoreActionPausingMessage{.Milliseconds = action.GetPauseInterval()});
}

void TTargetRunner::SendActionContinuingMessage(const TKQAction&) {
  FSettings.Run->StateChanged();
  Post(TCoreActionContinuingMessage());
}

void TTargetRunner::SendSetActionLogTitleMessage(const TKQAction& action, const QString& title) {
  auto record = RecordOf<TCoreActionSetLogTitleMessage>(action);
  record.LogTitle = title;
  Post(std::move(record), &action);
}

void TTargetRunner::SendSetLogTitleMessage(const QString& title) {
  Post(TCoreBuildSetLogTitleMessage{.LogTitle = title});
}

void TTargetRunner::SendExportLogMessage() {
  const TActionPtr action = FSettings.Run->GetCurrentAction();
  Post(TCoreBuildExportLogMessage{.CallingActionID = action ? action->GetObjectID() : QString()});
}

void TTargetRunner::Synchronize(const std::function<void()>& method) {
  TMainThread::RunAndWait(method, FSettings.Run->GetCancellationToken());
}

}  // namespace Tarvo
