// What the log archive tells of runs. All of these are snapshots.
#pragma once

#include <vector>

#include "Actions/Types.h"
#include "Utils/DateTime.h"

namespace Tarvo {

// Between two moments, also when the clock was changed for summer time. 0 when the end is before the start.
TDateTime GetElapsedTime(TDateTime start, TDateTime end);

// A run. Its end is 0 while it goes on.
struct TKQBuildHistoryItem {
  QString BuildID;
  QString BuildTitle;
  qint64 LogID = 0;  // 0 once its log is deleted
  TDateTime StartTime, EndTime;
  bool Result = false;  // also True as long as there is no end: it still runs, or its host has died
  bool Deleted = false;
  int TotalActions = 0, SuccessfulActions = 0, ErrorActions = 0, SkippedActions = 0, IgnoredErrors = 0;

  // None for a terminated run, whose end is before its start.
  TDateTime GetRunTime() const {
    return GetElapsedTime(StartTime, EndTime.Days == 0 ? TDateTime::Now() : EndTime);
  }
};

enum class TLogItemType { liAction, liActionList };

// One run of an action or of an action list.
struct TKQLogItem {
  qint64 LogID = 0;
  qint64 ParentLogID = 0;
  TLogItemType LogItemType = TLogItemType::liAction;
  QString ActionID;
  qint32 Instance = 0;
  QString LogTitle;
  QString ActionType;
  TKQActionStatus Status = TKQActionStatus::bsReady;
  TDateTime StartTime, EndTime;
  bool Result = false;

  TDateTime GetRunTime() const { return GetElapsedTime(StartTime, EndTime); }
};
using TKQLogItems = std::vector<TKQLogItem>;

// One line of a message.
struct TKQLogMessageItem {
  QString Text;
  TStatusTag StatusTag = TStatusTag::Information;
};
using TKQLogMessageItems = std::vector<TKQLogMessageItem>;

}  // namespace Tarvo
