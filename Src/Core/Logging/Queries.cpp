#include "Logging/Queries.h"

#include "Logging/Schema.h"
#include "Utils/Exceptions.h"
#include "Utils/Strings.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

// The columns of the two tables, in their order.
enum TRunColumn {
  RunBuildID,
  RunLogID,
  RunStartTime,
  RunEndTime,
  RunResult,
  RunDeleted,
  RunBuildTitle = 9,
  RunTotalActions = 13,
  RunSuccessfulActions,
  RunSkippedActions,
  RunErrorActions,
  RunIgnoredActions
};
enum TLogColumn {
  LogID,
  ParentID,
  ActionID = 3,
  Instance = 5,
  LogType,
  StartTime,
  EndTime,
  Result,
  ItemName,
  ActionType = 12,
  Status
};

TKQBuildHistoryItem ReadRun(const Platform::TDatabaseRows& row) {
  return {.BuildID = row.GetText(RunBuildID),
          .BuildTitle = row.GetText(RunBuildTitle),
          .LogID = row.GetNumber(RunLogID),
          .StartTime = {row.GetReal(RunStartTime)},
          .EndTime = {row.GetReal(RunEndTime)},
          .Result = row.GetNumber(RunResult) != 0,
          .Deleted = row.GetNumber(RunDeleted) != 0,
          .TotalActions = int(row.GetNumber(RunTotalActions)),
          .SuccessfulActions = int(row.GetNumber(RunSuccessfulActions)),
          .ErrorActions = int(row.GetNumber(RunErrorActions)),
          .SkippedActions = int(row.GetNumber(RunSkippedActions)),
          .IgnoredErrors = int(row.GetNumber(RunIgnoredActions))};
}

TKQLogItem ReadItem(const Platform::TDatabaseRows& row) {
  const bool isList = TLogRowType(row.GetNumber(LogType)) == TLogRowType::ActionList;
  return {.LogID = row.GetNumber(LogID),
          .ParentLogID = row.GetNumber(ParentID),
          .LogItemType = isList ? TLogItemType::liActionList : TLogItemType::liAction,
          .ActionID = row.GetText(ActionID),
          .Instance = qint32(row.GetNumber(Instance)),
          .LogTitle = row.GetText(ItemName),
          .ActionType = row.GetText(ActionType),
          .Status = TKQActionStatus(row.GetNumber(Status)),
          .StartTime = {row.GetReal(StartTime)},
          .EndTime = {row.GetReal(EndTime)},
          .Result = row.GetNumber(Result) != 0};
}

TKQLogItems ReadItems(Platform::TDatabaseRows rows) {
  TKQLogItems items;
  while (rows.Next()) items.push_back(ReadItem(rows));
  return items;
}

}  // namespace

TKQBuildHistoryItem GetBuildHistoryItem(Platform::TDatabase& database, const QString& buildID) {
  auto rows = database.Query("SELECT * FROM KQBuildHistory WHERE BuildID = ?", {buildID});
  if (!rows.Next())
    throw EException(u"Invalid record count loading history item. BuildID:"_s + buildID +
                     u" RecordCount: 0"_s);
  return ReadRun(rows);
}

std::optional<TKQBuildHistoryItem> GetLatestBuildHistoryItem(Platform::TDatabase& database) {
  auto rows = database.Query("SELECT * FROM KQBuildHistory WHERE Deleted = 0 ORDER BY LogID DESC LIMIT 1");
  if (!rows.Next()) return {};
  return ReadRun(rows);
}

TStringList GetBuildIDs(Platform::TDatabase& database, bool getDeletedBuilds, bool newestFirst) {
  TStringList ids;
  auto rows = newestFirst ? database.Query(
                                "SELECT BuildID FROM KQBuildHistory WHERE Deleted <= ? "
                                "ORDER BY StartTime DESC, rowid DESC",
                                {int(getDeletedBuilds)})
                          : database.Query(
                                "SELECT BuildID FROM KQBuildHistory WHERE Deleted <= ? "
                                "ORDER BY StartTime, rowid",
                                {int(getDeletedBuilds)});
  while (rows.Next()) ids.push_back(rows.GetText(0));
  return ids;
}

TKQLogItems GetLogItems(Platform::TDatabase& database, const QString& buildID, qint64 parentLogID,
                        bool includeHidden) {
  Assert(parentLogID > 0);
  return ReadItems(
      database.Query("SELECT * FROM KQLog "
                     "WHERE ParentID = ? AND +BuildID = ? AND LogType <> 1 "
                     "AND (? OR IFNULL(Hidden, 0) = 0 OR Status IN (6, 7)) ORDER BY LogID",
                     {parentLogID, buildID, int(includeHidden)}));
}

std::optional<TKQLogItem> GetLogItem(Platform::TDatabase& database, qint64 logID) {
  const TKQLogItems items = ReadItems(database.Query("SELECT * FROM KQLog WHERE LogID = ?", {logID}));
  if (items.empty()) return {};
  return items.front();
}

TKQLogItems GetActionsInError(Platform::TDatabase& database, const QString& buildID, int limit) {
  if (limit == 1)
    return ReadItems(
        database.Query("SELECT * FROM KQLog WHERE BuildID = ? AND Result = 0 AND LogType > 2 "
                       "AND Status NOT IN (4, 9) ORDER BY LogID DESC LIMIT 1",
                       {buildID}));
  return ReadItems(
      database.Query("SELECT * FROM KQLog WHERE BuildID = ? AND Result = 0 AND LogType > 2 "
                     "AND Status NOT IN (4, 9) ORDER BY LogID LIMIT ?",
                     {buildID, limit > 0 ? limit : -1}));
}

TKQLogItems GetIgnoredActionsInError(Platform::TDatabase& database, const QString& buildID) {
  return ReadItems(database.Query(
      "SELECT * FROM KQLog WHERE BuildID = ? AND Status = 7 AND LogType > 2 ORDER BY LogID", {buildID}));
}

TKQLogItems GetLogsForAction(Platform::TDatabase& database, const QString& buildID, const QString& actionID) {
  return ReadItems(
      database.Query("SELECT * FROM KQLog WHERE BuildID = ? AND ActionID = ? AND LogType > 2 ORDER BY LogID",
                     {buildID, actionID}));
}

bool HasRun(Platform::TDatabase& database, const QString& buildID, const QString& id) {
  return database.QueryNumber(
             "SELECT EXISTS (SELECT 1 FROM KQLog "
             "WHERE BuildID = ?1 AND (ActionID = ?2 OR OriginalActionID = ?2))",
             {buildID, id}) != 0;
}

TKQLogItems FindActionsWithDescription(Platform::TDatabase& database, const QString& buildID,
                                       const QString& searchText) {
  const auto startsWith = [&searchText](QStringView prefix) {
    return SameAscii(searchText.left(prefix.size()), prefix);
  };
  const bool isForTitles = startsWith(u"action:"), isForMessages = startsWith(u"message:");
  const qsizetype prefix = isForTitles ? 7 : isForMessages ? 8 : 0;
  return ReadItems(database.Query(
      "SELECT * FROM KQLog WHERE BuildID = ?1 AND ((?3 AND LogType > 2 AND HasText(ItemName, ?2)) OR (?4 AND "
      "EXISTS (SELECT 1 FROM KQMessages WHERE ParentID = KQLog.LogID AND HasText(Message, ?2)))) ORDER BY "
      "LogID",
      {buildID, searchText.sliced(prefix), int(!isForMessages), int(!isForTitles)}));
}

TKQLogMessageItems GetMessagesForLogItem(Platform::TDatabase& database, qint64 logID) {
  TKQLogMessageItems items;
  for (auto rows = database.Query("SELECT Message, Tag FROM KQMessages WHERE ParentID = ? ORDER BY MessageID",
                                  {logID});
       rows.Next();)
    for (const QString& line : SplitStr(rows.GetText(0)))
      items.push_back({line, TStatusTag(rows.GetNumber(1))});
  return items;
}

}  // namespace Tarvo
