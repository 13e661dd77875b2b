// The records of a run: every event is one of these, posted on the action channel of its instance.
//
// An action or action list can run many times in one run. Fields whose names end with InstanceID name one of
// these runs: the identifier followed by the decimal number of the run.
//
// Passwords are masked in MessageText, ActionDescription, ActionLogTitle, LogTitle, MessageGroupName,
// GroupName, Category, Name and StringValue. A text under another name would show them: it needs a line in
// TTargetRunner::Post (Stepping/RunnerRecords.cpp).
#pragma once

#include "Actions/Types.h"
#include "Messaging/Interfaces.h"
#include "Utils/Objects/Variant.h"
#include "Variables/Types.h"

namespace Tarvo {

enum class TCoreEndActionMessageSubType { msNone, msEndSwitchList, msExceptionHandled };
enum class TCoreMetricType { mtInt, mtString };

inline QString InstanceKey(const QString& id, qint32 instance) { return id + QString::number(instance); }

// A project run.

struct TCoreBuildStartMessage : TCoreMessageOf<5121> {
  QString ProjectFile;
  QString ServerProjectID;  // given by a continuous-integration server
  QString StartedBy;
  bool IsAutoStart = false;
  bool IsRestart = false;
};

struct TCoreBuildEndMessage : TCoreMessageOf<5122> {
  QString ErrorActionID;  // empty when no action failed the run
  qint32 ErrorActionInstance = 0;
  bool BuildResult = false;
  bool BuildStopped = false;
};

struct TCoreBuildPauseMessage : TCoreMessageOf<5123> {};

struct TCoreBuildContinueMessage : TCoreMessageOf<5124> {};

struct TCoreBuildSetLogTitleMessage : TCoreMessageOf<5125> {
  QString LogTitle;
};

// An action asks for the log to be exported.
struct TCoreBuildExportLogMessage : TCoreMessageOf<5127> {
  QString CallingActionID;
};

// An action list.

struct TCoreActionListStartMessage : TCoreMessageOf<5140> {
  QString TargetCurrentID;
  QString TargetID;
  qint32 ActionListInstance = 0;
  QString ActionListName;
  QString ParentActionID;  // the action that started this list; empty for a top-level list
  qint32 ParentActionInstance = 0;
  bool IsAsync = false;  // the list runs on a thread of its own

  QString ActionListInstanceID() const { return InstanceKey(TargetCurrentID, ActionListInstance); }
  QString ParentActionInstanceID() const { return InstanceKey(ParentActionID, ParentActionInstance); }
};

struct TCoreActionListEndMessage : TCoreMessageOf<5141> {
  QString TargetCurrentID;
  QString TargetID;
  qint32 ActionListInstance = 0;
  QString ActionListName;
  bool IsAsync = false;
  bool ActionListResult = false;

  QString ActionListInstanceID() const { return InstanceKey(TargetCurrentID, ActionListInstance); }
};

// A text message of an action list.
struct TCoreTargetStatusMessage : TCoreMessageOf<5144> {
  QString TargetCurrentID;
  QString TargetID;
  QString MessageText;
  TStatusTag Status = TStatusTag::Information;
  qint32 TargetInstance = 0;
  QString TargetName;
  QString ParentTargetID;
  qint32 ParentTargetInstance = 0;
  bool IsAsync = false;

  QString ActionListInstanceID() const { return InstanceKey(TargetCurrentID, TargetInstance); }
};

// An action.

struct TCoreActionStartMessage : TCoreMessageOf<5150> {
  QString ActionID;
  qint32 ActionInstance = 0;
  qint32 ActionImageIndex = 0;
  QString ActionClassName;
  QString ActionName;
  QString ActionDescription;
  QString ActionLogTitle;
  QString OriginalActionID;
  TKQActionStatus ActionStatus = TKQActionStatus::bsReady;
  bool ActionHidden = false;
  QString ParentActionID;
  qint32 ParentActionInstance = 0;
  QString TargetCurrentID;
  QString TargetID;
  qint32 TargetInstance = 0;
  bool IsAsync = false;
  bool IgnoreErrors = false;

  QString ActionInstanceID() const { return InstanceKey(ActionID, ActionInstance); }
  QString ActionListInstanceID() const { return InstanceKey(TargetCurrentID, TargetInstance); }
  QString ParentActionInstanceID() const { return InstanceKey(ParentActionID, ParentActionInstance); }
};

struct TCoreActionEndMessage : TCoreMessageOf<5151> {
  QString ActionID;
  qint32 ActionInstance = 0;
  bool ActionResult = false;
  TKQActionStatus ActionStatus = TKQActionStatus::bsReady;
  bool ActionHidden = false;
  QString OriginalActionID;
  QString TargetCurrentID;
  QString TargetID;
  qint32 ActionListInstance = 0;
  QString ActionLogTitle;
  QString ParentActionID;
  qint32 ParentActionInstance = 0;
  TCoreEndActionMessageSubType MessageSubType = TCoreEndActionMessageSubType::msNone;

  QString ActionInstanceID() const { return InstanceKey(ActionID, ActionInstance); }
  QString ActionListInstanceID() const { return InstanceKey(TargetCurrentID, ActionListInstance); }
  QString ParentActionInstanceID() const { return InstanceKey(ParentActionID, ParentActionInstance); }
};

struct TCoreActionEndGroupMessage : TCoreMessageOf<5152> {
  QString ActionID;
  qint32 ActionInstance = 0;
  bool ActionResult = false;
  TKQActionStatus ActionStatus = TKQActionStatus::bsReady;
  QString OriginalActionID;
  QString TargetCurrentID;
  qint32 ActionListInstance = 0;
  QString ParentActionID;
  qint32 ParentActionInstance = 0;
  TCoreEndActionMessageSubType MessageSubType = TCoreEndActionMessageSubType::msNone;

  QString ActionInstanceID() const { return InstanceKey(ActionID, ActionInstance); }
  QString ActionListInstanceID() const { return InstanceKey(TargetCurrentID, ActionListInstance); }
  QString ParentActionInstanceID() const { return InstanceKey(ParentActionID, ParentActionInstance); }
};

struct TCoreActionBreakPointMessage : TCoreMessageOf<5153> {
  QString OriginalActionID;
  QString TargetID;
};

struct TCoreActionEndBreakPointMessage : TCoreMessageOf<5154> {
  QString OriginalActionID;
  QString TargetID;
};

// A text message of an action.
struct TCoreActionStatusMessage : TCoreMessageOf<5155> {
  QString ActionID;
  qint32 ActionInstance = 0;
  QString ActionClassName;
  QString TargetCurrentID;
  QString TargetID;
  qint32 ActionListInstance = 0;
  TStatusTag Status = TStatusTag::Information;
  QString MessageText;
  bool ActionHidden = false;
  bool ActionIgnoreErrors = false;

  QString ActionInstanceID() const { return InstanceKey(ActionID, ActionInstance); }
  QString ActionListInstanceID() const { return InstanceKey(TargetCurrentID, ActionListInstance); }
};

struct TCoreActionProgressMessage : TCoreMessageOf<5156> {
  QString ActionID;
  QString OriginalActionID;
  QString TargetID;
  QString MessageText;
  qint32 Progress = 0;
  TStatusTag Status = TStatusTag::Information;
};

// An action pauses after it has run.
struct TCoreActionPausingMessage : TCoreMessageOf<5157> {
  quint32 Milliseconds = 0;
};

struct TCoreActionContinuingMessage : TCoreMessageOf<5158> {};

struct TCoreActionSetLogTitleMessage : TCoreMessageOf<5159> {
  QString ActionID;
  qint32 ActionInstance = 0;
  QString TargetCurrentID;
  qint32 ActionListInstance = 0;
  QString LogTitle;

  QString ActionInstanceID() const { return InstanceKey(ActionID, ActionInstance); }
  QString ActionListInstanceID() const { return InstanceKey(TargetCurrentID, ActionListInstance); }
};

struct TCoreActionStartMessageGroupMessage : TCoreMessageOf<5160> {
  QString ActionID;
  qint32 ActionInstance = 0;
  bool ActionHidden = false;
  QString TargetCurrentID;
  qint32 ActionListInstance = 0;
  TMessageGroupType MessageGroupType = TMessageGroupType::gtMessages;
  QString MessageGroupName;
  TStatusTag Status = TStatusTag::Information;

  QString ActionInstanceID() const { return InstanceKey(ActionID, ActionInstance); }
  QString ActionListInstanceID() const { return InstanceKey(TargetCurrentID, ActionListInstance); }
};

struct TCoreActionEndMessageGroupMessage : TCoreMessageOf<5161> {
  QString ActionID;
  qint32 ActionInstance = 0;
  bool ActionHidden = false;
  QString TargetCurrentID;
  qint32 ActionListInstance = 0;
  TStatusTag Status = TStatusTag::Information;
  QString GroupName;

  QString ActionInstanceID() const { return InstanceKey(ActionID, ActionInstance); }
  QString ActionListInstanceID() const { return InstanceKey(TargetCurrentID, ActionListInstance); }
};

struct TCoreActionChildrenDoneMessage : TCoreMessageOf<5162> {
  QString ActionID;
  qint32 ActionInstance = 0;
  bool ActionResult = false;
  TKQActionStatus ActionStatus = TKQActionStatus::bsReady;
  QString OriginalActionID;
  QString TargetCurrentID;
  QString TargetID;
  qint32 ActionListInstance = 0;
  QString MessageText;
  QString ParentActionID;
  qint32 ParentActionInstance = 0;
  TCoreEndActionMessageSubType MessageSubType = TCoreEndActionMessageSubType::msNone;
  TStatusTag Status = TStatusTag::Information;
  bool HasChildErrors = false;

  QString ActionInstanceID() const { return InstanceKey(ActionID, ActionInstance); }
  QString ActionListInstanceID() const { return InstanceKey(TargetCurrentID, ActionListInstance); }
  QString ParentActionInstanceID() const { return InstanceKey(ParentActionID, ParentActionInstance); }
};

// Other events.

struct TCoreMetricsDataMessage : TCoreMessageOf<5180> {
  QString ActionID;
  qint32 ActionInstance = 0;
  TCoreMetricType MetricType = TCoreMetricType::mtInt;
  QString StringValue;
  qint32 IntValue = 0;
  double FloatValue = 0;
  bool Singleton = false;
  QString Category;
  QString Name;

  QString ActionInstanceID() const { return InstanceKey(ActionID, ActionInstance); }
};

// The only record that travels on the variable channel.
struct TCoreVariableChangeMessage : TCoreMessageOf<5190> {
  QString Name;
  TVariant Value;  // masked for a password variable
  TVariableScope VariableScope = TVariableScope::vtLocal;
  bool IsReset = false;  // set to its default, not assigned
  QString ProjectID;     // the owner of the channel that it is posted on
};

}  // namespace Tarvo
