// The results of a run of unit tests, as actions that run tests send them: in XML, as a metric.
#pragma once

#include <vector>

#include "Utils/DateTime.h"

namespace Tarvo {

struct TKQUnitTestResult {
  bool Result = false;  // the test has passed
  bool Executed = false;
  QString Name, Message, StackTrace;
  qint64 Time = 0;  // as the test runner counts it
  TDateTime StartTime, EndTime;

  QString AsXmlString() const;
};

struct TKQUnitTestRun {
  QString Name;
  int TotalRun = 0;  // with those that were not executed
  int TotalNotRun = 0, TotalPassed = 0, TotalFailed = 0;
  double TotalDuration = 0;
  std::vector<TKQUnitTestResult> Results;

  QString AsXmlString() const;
};

TKQUnitTestRun GetResultsTotal(std::vector<TKQUnitTestResult> results, const QString& name);

}  // namespace Tarvo
