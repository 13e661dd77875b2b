// The texts of dates. A date is a number of days, as in TDateTime.
#pragma once

#include <QDateTime>
#include <QString>

namespace Tarvo::VBScript {

// As the script's locale orders day and month, with or without names of months, and with or without a time.
bool TryTextToDate(const QString& text, double& days);
// What stands between the "#" of a date in a script, where the month is always first.
bool TryLiteralToDate(const QString& text, double& days);
// The time alone where the date is the day 0, the date alone at midnight.
QString DateToText(double days);

double CheckDate(double days);  // raises what is outside of the years 100 to 9999

// Without a time zone, in which some days lack an hour. The time is rounded to the millisecond.
struct TMoment {
  explicit TMoment(double days);
  TMoment(const QDate& date, const QTime& time) : Date(date), Time(time) {}
  double ToDays() const;

  QDate Date;
  QTime Time;
};

}  // namespace Tarvo::VBScript
