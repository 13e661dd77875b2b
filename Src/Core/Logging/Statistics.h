// How the runs of an archive went. Runs whose log is deleted count too, those that go on do not.
#pragma once

#include <vector>

#include "Platform/Database.h"
#include "Utils/DateTime.h"

namespace Tarvo {

enum class TBuildStatsType { bsTimeOfDay, bsDayOfWeek, bsByDay, bsByWeek, bsByMonth };

struct TStatsObj {
  QString Item;
  int Success = 0;
  int Fail = 0;
};
using TStatsList = std::vector<TStatsObj>;

// Both days are included. A date of 1 or less sets no limit.
struct TBuildStatsRange {
  TDateTime FromDate, ToDate;
};

int GetBuildCount(Platform::TDatabase& database);  // those whose log is not deleted
int GetActionCountOfLastGoodBuild(Platform::TDatabase& database);
TStatsObj GetBuildSuccessRatio(Platform::TDatabase& database, const TBuildStatsRange& range);
// Showing neither is showing both.
TStatsList GetBuildHistoryStats(Platform::TDatabase& database, TBuildStatsType type, bool showSuccess,
                                bool showFail, const TBuildStatsRange& range);

}  // namespace Tarvo
