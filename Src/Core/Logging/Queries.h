// Questions to the log of one run. IDs and texts may hold anything.
#pragma once

#include <optional>

#include "Logging/Items.h"
#include "Platform/Database.h"
#include "Utils/StringList.h"

namespace Tarvo {

// Raises when the archive does not have the run.
TKQBuildHistoryItem GetBuildHistoryItem(Platform::TDatabase& database, const QString& buildID);
// The run that was started last and whose log is not deleted.
std::optional<TKQBuildHistoryItem> GetLatestBuildHistoryItem(Platform::TDatabase& database);
TStringList GetBuildIDs(Platform::TDatabase& database, bool getDeletedBuilds, bool newestFirst);

// What stands directly below an entry. Failed actions count as shown, even when they are hidden.
TKQLogItems GetLogItems(Platform::TDatabase& database, const QString& buildID, qint64 parentLogID,
                        bool includeHidden);
std::optional<TKQLogItem> GetLogItem(Platform::TDatabase& database, qint64 logID);
// With a limit of 1 the last one, with a higher one the first so many; 0 is no limit.
TKQLogItems GetActionsInError(Platform::TDatabase& database, const QString& buildID, int limit);
TKQLogItems GetIgnoredActionsInError(Platform::TDatabase& database, const QString& buildID);
TKQLogItems GetLogsForAction(Platform::TDatabase& database, const QString& buildID, const QString& actionID);

bool HasRun(Platform::TDatabase& database, const QString& buildID, const QString& id);  // also as a copy

// Letter case does not matter. Behind "action:" a text is searched only in titles, behind "message:" only in
// messages.
TKQLogItems FindActionsWithDescription(Platform::TDatabase& database, const QString& buildID,
                                       const QString& searchText);

// Groups begin with "@STARTGROUP@", the digit of their type, "@" and their name, and end with "@ENDGROUP".
TKQLogMessageItems GetMessagesForLogItem(Platform::TDatabase& database, qint64 logID);

}  // namespace Tarvo
