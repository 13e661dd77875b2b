#include "Utils/DateTime.h"

#include <cmath>
#include <vector>

#include <QLocale>

#include "Utils/Exceptions.h"
#include "Utils/FormatSettings.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

constexpr qint64 MSecsPerDay = 86400000;
const QDate FirstDay(1899, 12, 30);

// The numbers of a text and the characters between them.
struct TFields {
  std::vector<int> Numbers;
  QString Separators;
};

bool SplitFields(const QString& text, TFields& fields) {
  for (qsizetype i = 0; i < text.size();) {
    const qsizetype begin = i;
    while (i < text.size() && text[i].isDigit()) ++i;
    if (i == begin || i - begin > 6) return false;
    fields.Numbers.push_back(text.mid(begin, i - begin).toInt());
    if (i < text.size()) {
      fields.Separators += text[i++];
      if (i == text.size()) return false;
    }
  }
  return !fields.Numbers.empty();
}

// The letters y, m and d in the order in which the short date has them.
QString DateOrder() {
  QString order;
  for (const QChar c : FormatSettings().ShortDateFormat.toLower())
    if (u"ymd"_s.contains(c) && !order.contains(c)) order += c;
  return order.size() == 3 ? order : u"ymd"_s;
}

bool ReadDate(const QString& text, QDate& date) {
  TFields fields;
  if (!SplitFields(text, fields) || fields.Numbers.size() != 3) return false;
  const bool yearFirst = text.indexOf(fields.Separators[0]) == 4;
  const QString order = yearFirst ? u"ymd"_s : DateOrder();
  int year = fields.Numbers[order.indexOf(u'y')];
  if (year < 100) year += year < 50 ? 2000 : 1900;
  date = QDate(year, fields.Numbers[order.indexOf(u'm')], fields.Numbers[order.indexOf(u'd')]);
  return date.isValid();
}

bool ReadTime(QString text, QTime& time) {
  int shift = 0;
  const QString lower = LowerAscii(text);
  if (lower.endsWith(u"am") || lower.endsWith(u"pm")) {
    shift = lower.endsWith(u"pm") ? 12 : -12;
    text = text.chopped(2).trimmed();
  }
  TFields fields;
  if (!SplitFields(text, fields) || fields.Numbers.size() < 2 || fields.Numbers.size() > 4) return false;
  if (fields.Separators[0] != u':') return false;
  fields.Numbers.resize(4);
  if (shift != 0 && (fields.Numbers[0] < 1 || fields.Numbers[0] > 12)) return false;
  if ((shift == 12 && fields.Numbers[0] < 12) || (shift == -12 && fields.Numbers[0] == 12))
    fields.Numbers[0] += shift;
  time = QTime(fields.Numbers[0], fields.Numbers[1], fields.Numbers[2], fields.Numbers[3]);
  return time.isValid();
}

}  // namespace

TDateTime TDateTime::Now() { return FromQt(QDateTime::currentDateTime()); }

TDateTime TDateTime::FromQt(const QDateTime& moment) {
  const double day = double(FirstDay.daysTo(moment.date()));
  const double time = double(moment.time().msecsSinceStartOfDay()) / MSecsPerDay;
  return {day < 0 ? day - time : day + time};
}

QDateTime TDateTime::ToQt() const {
  double day = std::trunc(Days);
  qint64 msecs = std::llround(std::fabs(Days - day) * MSecsPerDay);
  if (msecs == MSecsPerDay) {
    msecs = 0;
    ++day;
  }
  return {FirstDay.addDays(qint64(day)), QTime::fromMSecsSinceStartOfDay(int(msecs))};
}

QString FormatDateTime(const QString& pattern, TDateTime moment) {
  const QDateTime value = moment.ToQt();
  const QDate date = value.date();
  const QTime time = value.time();
  const QString lower = LowerAscii(pattern);
  const bool halfDay = lower.contains(u"am/pm") || lower.contains(u"a/p");
  const QLocale names;

  const auto number = [](int n, qsizetype width) { return QString::number(n).rightJustified(width, u'0'); };
  QString result;
  bool afterHour = false;
  for (qsizetype i = 0; i < pattern.size();) {
    const QChar c = lower[i];
    if (c == u'\'' || c == u'"') {
      const qsizetype end = pattern.indexOf(c, i + 1);
      result += pattern.mid(i + 1, end < 0 ? -1 : end - i - 1);
      i = end < 0 ? pattern.size() : end + 1;
      continue;
    }
    if (lower.mid(i, 5) == u"am/pm" || lower.mid(i, 3) == u"a/p") {
      const bool whole = lower[i + 1] == u'm';
      const QString half =
          time.hour() < 12 ? pattern.mid(i, whole ? 2 : 1) : pattern.mid(i + (whole ? 3 : 2), whole ? 2 : 1);
      result += half;
      i += whole ? 5 : 3;
      continue;
    }
    qsizetype count = 1;
    while (i + count < lower.size() && lower[i + count] == c) ++count;
    const bool minutes = c == u'm' && afterHour;
    if (c == u'y') {
      result += count > 2 ? number(date.year(), 4) : number(date.year() % 100, 2);
    } else if (c == u'm' && !minutes) {
      result += count >= 4   ? names.standaloneMonthName(date.month())
                : count == 3 ? names.standaloneMonthName(date.month(), QLocale::ShortFormat)
                             : number(date.month(), count);
    } else if (c == u'd') {
      result += count >= 4   ? names.standaloneDayName(date.dayOfWeek())
                : count == 3 ? names.standaloneDayName(date.dayOfWeek(), QLocale::ShortFormat)
                             : number(date.day(), count);
    } else if (c == u'h') {
      result += number(halfDay ? (time.hour() + 11) % 12 + 1 : time.hour(), count);
    } else if (c == u'n' || minutes) {
      result += number(time.minute(), count);
    } else if (c == u's') {
      result += number(time.second(), count);
    } else if (c == u'z') {
      result += number(time.msec(), count);
    } else {
      result += pattern.mid(i, count);
    }
    if (c.isLetter()) afterHour = c == u'h';
    i += count;
  }
  return result;
}

QString DateTimeToText(TDateTime moment) {
  const TFormatSettings& settings = FormatSettings();
  const bool midnight = moment.ToQt().time().msecsSinceStartOfDay() == 0;
  return FormatDateTime(
      midnight ? settings.ShortDateFormat : settings.ShortDateFormat + u' ' + settings.LongTimeFormat,
      moment);
}

bool TryTextToDateTime(const QString& text, TDateTime& moment) {
  const QString trimmed = text.trimmed();
  QDate date = FirstDay;
  QTime time(0, 0);
  if (!ReadTime(trimmed, time) && !ReadDate(trimmed, date)) {
    qsizetype gap = trimmed.indexOf(u' ');
    if (gap < 0) gap = trimmed.indexOf(u'T');
    if (gap < 0 || !ReadDate(trimmed.left(gap), date) || !ReadTime(trimmed.mid(gap + 1).trimmed(), time))
      return false;
  }
  moment = TDateTime::FromQt(QDateTime(date, time));
  return true;
}

TDateTime TextToDateTime(const QString& text) {
  TDateTime moment;
  if (!TryTextToDateTime(text, moment))
    throw EConvertError(Format(u"'%s' is not a valid date and time", text));
  return moment;
}

}  // namespace Tarvo
