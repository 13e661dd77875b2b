#include "Logging/Schema.h"

#include <algorithm>

#include "Utils/Exceptions.h"
#include "Utils/StringList.h"

namespace Tarvo {

namespace {

constexpr int CurrentVersion = 109;

// One row for each run, each run of an action list and each run of an action (LogType), below its ParentID.
// What ran as a copy has the ID that all copies share in OriginalActionID. Times are days since 1899-12-30.
constexpr char LogTable[] = R"(CREATE TABLE KQLog (
  LogID INTEGER PRIMARY KEY AUTOINCREMENT,
  ParentID INTEGER,
  BuildID TEXT COLLATE NOCASE,
  ActionID TEXT COLLATE NOCASE,
  OriginalActionID TEXT COLLATE NOCASE,
  Instance INTEGER,
  LogType INTEGER,
  StartTime REAL,
  EndTime REAL,
  Result INTEGER,
  ItemName TEXT,
  ActionName TEXT,
  ActionType TEXT,
  Status INTEGER,
  Hidden INTEGER,
  HasChildErrors INTEGER))";

// ParentID is the row of the log table; GroupMarker a TGroupMarker.
constexpr char MessageTable[] = R"(CREATE TABLE KQMessages (
  MessageID INTEGER PRIMARY KEY AUTOINCREMENT,
  ParentID INTEGER,
  Message TEXT,
  Tag INTEGER,
  GroupMarker INTEGER NOT NULL DEFAULT 0))";

// Runs stay here when their log is deleted; their LogID is 0 then.
constexpr char HistoryTable[] = R"(CREATE TABLE KQBuildHistory (
  BuildID TEXT NOT NULL COLLATE NOCASE,
  LogID INTEGER,
  StartTime REAL,
  EndTime REAL,
  Result INTEGER,
  Deleted INTEGER,
  BuildAutoStarted INTEGER,
  BuildStopped INTEGER,
  StartedBy TEXT,
  BuildTitle TEXT,
  UserNotes TEXT,
  ErrorActionID TEXT COLLATE NOCASE,
  LastError TEXT,
  TotalActions INTEGER,
  SuccessfulActions INTEGER,
  SkippedActions INTEGER,
  ErrorActions INTEGER,
  IgnoredActions INTEGER))";

constexpr char AdminTable[] = R"(CREATE TABLE KQAdmin (
  Property TEXT,
  IntValue INTEGER))";

// Rows also stand in the order of their own numbers, within an index too.
constexpr char Indexes[] = R"(
  CREATE UNIQUE INDEX "Xref BuildID ActionID Instance" ON KQLog (BuildID, ActionID, Instance);
  CREATE INDEX "Log ParentID Index" ON KQLog (ParentID);
  CREATE INDEX "Message ParentID Index" ON KQMessages (ParentID);
  CREATE INDEX "BuildID Index" ON KQBuildHistory (BuildID);)";

constexpr struct {
  const char* Create;
  const char* Columns;  // the query for their names
  const char* OldColumns;
} Tables[] = {
    {LogTable, "SELECT name FROM pragma_table_info('KQLog')",
     "SELECT name FROM pragma_table_info('Old_KQLog')"},
    {MessageTable, "SELECT name FROM pragma_table_info('KQMessages')",
     "SELECT name FROM pragma_table_info('Old_KQMessages')"},
    {HistoryTable, "SELECT name FROM pragma_table_info('KQBuildHistory')",
     "SELECT name FROM pragma_table_info('Old_KQBuildHistory')"},
    {AdminTable, "SELECT name FROM pragma_table_info('KQAdmin')",
     "SELECT name FROM pragma_table_info('Old_KQAdmin')"},
};

TStringList ReadTexts(Platform::TDatabase& database, const char* query) {
  TStringList texts;
  for (auto rows = database.Query(query); rows.Next();) texts.push_back(rows.GetText(0));
  return texts;
}

void CreateTables(Platform::TDatabase& database) {
  for (const auto& table : Tables) database.RunScript(table.Create);
  database.RunScript(Indexes);
}

void DropIndexes(Platform::TDatabase& database) {
  for (const QString& name :
       ReadTexts(database, "SELECT name FROM sqlite_schema WHERE type = 'index' AND sql IS NOT NULL"))
    database.RunScript(("DROP INDEX \"" + name.toUtf8().replace('"', "\"\"") + '"').constData());
}

// Every table gets its current form. Columns keep their content by their names.
void Restructure(Platform::TDatabase& database) {
  DropIndexes(database);
  for (const auto& table : Tables) {
    const QByteArray name = QByteArray(table.Create).split(' ')[2];
    const bool isNew = ReadTexts(database, table.Columns).empty();
    if (!isNew) database.RunScript(("ALTER TABLE " + name + " RENAME TO Old_" + name).constData());
    database.RunScript(table.Create);
    if (isNew) continue;
    const TStringList oldColumns = ReadTexts(database, table.OldColumns);
    QByteArray columns;
    for (const QString& column : ReadTexts(database, table.Columns))
      if (std::ranges::find(oldColumns, column) != oldColumns.end())
        columns += (columns.isEmpty() ? "" : ", ") + column.toUtf8();
    database.RunScript(
        ("INSERT INTO " + name + " (" + columns + ") SELECT " + columns + " FROM Old_" + name).constData());
    database.RunScript(("DROP TABLE Old_" + name).constData());
  }
  try {
    database.RunScript(Indexes);
  } catch (const Platform::EDatabaseError& error) {
    throw Platform::EDatabaseError(error.GetKind(),
                                   std::string("Could not upgrade table index : \r\n\r\n") + error.what());
  }
}

// Before version 7 there was no history of the runs, only their log.
void FillHistory(Platform::TDatabase& database) {
  database.RunScript(R"(
    INSERT INTO KQBuildHistory (BuildID, LogID, StartTime, EndTime, Result, BuildTitle, Deleted)
      SELECT BuildID, LogID, StartTime, EndTime, Result, ItemName, 0 FROM KQLog WHERE LogType = 1;
    UPDATE KQBuildHistory SET
      SuccessfulActions = (SELECT COUNT(*) FROM KQLog WHERE BuildID = KQBuildHistory.BuildID AND Status = 5),
      ErrorActions = (SELECT COUNT(*) FROM KQLog WHERE BuildID = KQBuildHistory.BuildID AND Status = 6),
      SkippedActions = (SELECT COUNT(*) FROM KQLog WHERE BuildID = KQBuildHistory.BuildID AND Status = 4),
      IgnoredActions = (SELECT COUNT(*) FROM KQLog WHERE BuildID = KQBuildHistory.BuildID AND Status = 7);
    UPDATE KQBuildHistory SET
      TotalActions = SuccessfulActions + ErrorActions + SkippedActions + IgnoredActions;)");

  for (auto runs = database.Query("SELECT BuildID FROM KQBuildHistory WHERE Result = 0"); runs.Next();) {
    const QString buildID = runs.GetText(0);
    auto action = database.Query(
        "SELECT LogID, ActionID, ActionName, ItemName FROM KQLog WHERE BuildID = ? AND Status = 6 "
        "ORDER BY LogID DESC LIMIT 1",
        {buildID});
    if (!action.Next()) continue;
    QString error = u"Action Type: "_s + action.GetText(2) + u", Action Name: "_s + action.GetText(3) +
                    u"\r\nError Details:"_s;
    for (auto messages = database.Query(
             "SELECT Message FROM KQMessages WHERE ParentID = ? ORDER BY MessageID", {action.GetNumber(0)});
         messages.Next();)
      error += u"\r\n"_s + messages.GetText(0);
    database.Run("UPDATE KQBuildHistory SET ErrorActionID = ?, LastError = ? WHERE BuildID = ?",
                 {action.GetText(1), error, buildID});
  }
}

void Upgrade(Platform::TDatabase& database, qint64 version) {
  Restructure(database);
  // Older logs have the status of an action as text, or not at all: such actions count as completed.
  if (version < 4) database.RunScript("UPDATE KQLog SET Status = 5");
  if (version < 7) FillHistory(database);
  if (version < 107) database.RunScript("UPDATE KQLog SET OriginalActionID = ActionID WHERE LogType = 3");
  database.RunScript(R"(
    UPDATE KQMessages SET GroupMarker = 1 WHERE Message GLOB '@STARTGROUP@[0-9]@*';
    UPDATE KQMessages SET GroupMarker = 2 WHERE Message = '@ENDGROUP';)");
  database.Run("UPDATE KQAdmin SET IntValue = ? WHERE Property = 'Version'", {CurrentVersion});
}

qint64 GetTableVersion(Platform::TDatabase& database) {
  auto rows = database.Query("SELECT MAX(IntValue), COUNT(*) FROM KQAdmin WHERE Property = 'Version'");
  Assert(rows.Next() && rows.GetNumber(1) == 1, "The log file has no version.");
  return rows.GetNumber(0);
}

}  // namespace

void PrepareLogArchive(Platform::TDatabase& database, bool isReadOnly, const TDBProgressCallback& progress) {
  const bool isNew = database.QueryNumber("SELECT COUNT(*) FROM sqlite_schema") == 0;
  if (isReadOnly && (isNew || GetTableVersion(database) < CurrentVersion))
    throw EException(u"The log file is empty or of an older version, and it is open for reading only."_s);
  if (isNew) {
    database.RunScript("PRAGMA synchronous = OFF");  // without a run, there is nothing to lose
    Platform::TDatabaseTransaction transaction(database);
    CreateTables(database);
    database.Run("INSERT INTO KQAdmin VALUES ('Version', ?)", {CurrentVersion});
    transaction.Commit();
    database.RunScript("PRAGMA synchronous = FULL");
    return;
  }
  const qint64 version = GetTableVersion(database);
  if (version >= CurrentVersion) return;
  const QString message = u"Upgrading Log File..."_s;
  if (progress) progress(message, 0, false);
  Platform::TDatabaseTransaction transaction(database);
  Upgrade(database, version);
  transaction.Commit();
  if (progress) progress(message, 100, true);
}

}  // namespace Tarvo
