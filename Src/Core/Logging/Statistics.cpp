#include "Logging/Statistics.h"

#include <algorithm>

#include "Utils/Text.h"

namespace Tarvo {

namespace {

// The lines that a grouping has in any case.
TStatsList PrepareLines(TBuildStatsType type) {
  TStatsList lines;
  const auto addNumbers = [&lines](int first, int last, const QString& suffix) {
    for (int i = first; i <= last; ++i) lines.push_back({.Item = QString::number(i) + suffix});
  };
  const auto addNames = [&lines](std::initializer_list<const char*> names) {
    for (const char* name : names) lines.push_back({.Item = QString::fromLatin1(name)});
  };
  switch (type) {
    case TBuildStatsType::bsTimeOfDay:
      addNumbers(0, 23, u":00"_s);
      break;
    case TBuildStatsType::bsDayOfWeek:
      addNames({"Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday", "Sunday"});
      break;
    case TBuildStatsType::bsByDay:
      break;
    case TBuildStatsType::bsByWeek:
      addNumbers(1, 53, {});
      break;
    case TBuildStatsType::bsByMonth:
      addNames({"January", "February", "March", "April", "May", "June", "July", "August", "September",
                "October", "November", "December"});
      break;
  }
  return lines;
}

TStatsObj& FindLine(TStatsList& lines, TBuildStatsType type, TDateTime start) {
  const QDateTime moment = start.ToQt();
  switch (type) {
    case TBuildStatsType::bsTimeOfDay:
      return lines[size_t(moment.time().hour())];
    case TBuildStatsType::bsDayOfWeek:
      return lines[size_t(moment.date().dayOfWeek() - 1)];
    case TBuildStatsType::bsByWeek:
      return lines[size_t(moment.date().weekNumber() - 1)];
    case TBuildStatsType::bsByMonth:
      return lines[size_t(moment.date().month() - 1)];
    case TBuildStatsType::bsByDay:
      break;
  }
  const QString day = FormatDateTime(u"ddddd"_s, start);
  const auto known = std::ranges::find(lines, day, &TStatsObj::Item);
  return known == lines.end() ? lines.emplace_back(day) : *known;
}

// The start and the result of every run that has ended.
Platform::TDatabaseRows QueryRuns(Platform::TDatabase& database, const TBuildStatsRange& range) {
  return database.Query(
      "SELECT StartTime, Result FROM KQBuildHistory WHERE EndTime IS NOT NULL AND Result IS NOT NULL "
      "AND (?1 <= 1 OR StartTime > ?1) AND (?2 <= 1 OR StartTime < ?2 + 1) ORDER BY rowid",
      {range.FromDate.Days, range.ToDate.Days});
}

void Count(TStatsObj& line, bool isSuccess) { ++(isSuccess ? line.Success : line.Fail); }

}  // namespace

int GetBuildCount(Platform::TDatabase& database) {
  return int(database.QueryNumber("SELECT COUNT(*) FROM KQBuildHistory WHERE Deleted = 0"));
}

int GetActionCountOfLastGoodBuild(Platform::TDatabase& database) {
  return int(
      database.QueryNumber("SELECT TotalActions FROM KQBuildHistory WHERE Result = 1 AND BuildStopped = 0 "
                           "ORDER BY LogID DESC LIMIT 1"));
}

TStatsObj GetBuildSuccessRatio(Platform::TDatabase& database, const TBuildStatsRange& range) {
  TStatsObj all;
  for (auto runs = QueryRuns(database, range); runs.Next();) Count(all, runs.GetNumber(1) != 0);
  return all;
}

TStatsList GetBuildHistoryStats(Platform::TDatabase& database, TBuildStatsType type, bool showSuccess,
                                bool showFail, const TBuildStatsRange& range) {
  TStatsList lines = PrepareLines(type);
  for (auto runs = QueryRuns(database, range); runs.Next();) {
    const bool isSuccess = runs.GetNumber(1) != 0;
    if (showSuccess == showFail || showSuccess == isSuccess)
      Count(FindLine(lines, type, {runs.GetReal(0)}), isSuccess);
  }
  return lines;
}

}  // namespace Tarvo
