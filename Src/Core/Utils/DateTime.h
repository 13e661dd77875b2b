// A moment in local time, as days since 1899-12-30, and its text.
#pragma once

#include <compare>

#include <QDateTime>
#include <QString>

namespace Tarvo {

// The whole part counts days, the fraction is the time of day; before 1899-12-30 the fraction still counts
// forward (-1.25 is 06:00 of the day before).
struct TDateTime {
  double Days = 0;

  static TDateTime Now();
  static TDateTime FromQt(const QDateTime& moment);
  QDateTime ToQt() const;  // rounded to the millisecond

  auto operator<=>(const TDateTime&) const = default;
};

// Patterns: y m d h n s z in the usual lengths (yyyy, yy, mmmm, mmm, mm, m, dddd, ddd, dd, d, zzz, ...),
// am/pm and a/p for 12 hours, text in quotes as it stands. "m" directly behind "h" is minutes.
QString FormatDateTime(const QString& pattern, TDateTime moment);

// The text in the patterns of FormatSettings: the date, and the time unless it is midnight.
QString DateTimeToText(TDateTime moment);

// Reads a date, a time or both, in the order of the fields of FormatSettings, and yyyy-mm-dd in any case.
bool TryTextToDateTime(const QString& text, TDateTime& moment);
TDateTime TextToDateTime(const QString& text);  // raises EConvertError

}  // namespace Tarvo
