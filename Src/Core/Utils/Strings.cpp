#include "Utils/Strings.h"

#include <algorithm>

#include <QStringMatcher>

#include "Utils/Exceptions.h"
#include "Utils/TypeConversions.h"

namespace Tarvo {

namespace {

QString Enclose(const QString& text, QChar quote, bool onlyWhenBlank) {
  const QString inner = StripQuotes(text);
  return onlyWhenBlank && !inner.contains(u' ') ? inner : quote + inner + quote;
}

// Where the pattern stands, from left to right and without overlap.
std::vector<qsizetype> FindMatches(QStringView text, QStringView pattern, Qt::CaseSensitivity letterCase,
                                   bool all = true) {
  std::vector<qsizetype> matches;
  if (pattern.isEmpty()) return matches;
  const QStringMatcher matcher(pattern, letterCase);
  for (qsizetype i = matcher.indexIn(text); i >= 0; i = matcher.indexIn(text, i + pattern.size())) {
    matches.push_back(i);
    if (!all) break;
  }
  return matches;
}

}  // namespace

TStringList SplitStr(QStringView text) {
  TStringList lines = TStringList::FromText(text);
  if (text.isEmpty() || text.endsWith(u"\r\n")) lines.emplace_back();
  return lines;
}

qsizetype FastPos(QStringView text, QStringView substring, qsizetype start) {
  return substring.isEmpty() || start < 1 ? 0 : text.indexOf(substring, start - 1) + 1;
}

qsizetype FastPosNoCase(QStringView text, QStringView substring, qsizetype start) {
  return FastPos(UpperAscii(text), UpperAscii(substring), start);
}

qsizetype FastPosBack(QStringView text, QStringView substring, qsizetype start) {
  const qsizetype position = substring.isEmpty() ? text.size() : text.lastIndexOf(substring) + 1;
  return position < start ? 0 : position;
}

qsizetype SmartPos(QStringView substring, QStringView text, bool caseSensitive, qsizetype start,
                   bool forward) {
  if (forward) return caseSensitive ? FastPos(text, substring, start) : FastPosNoCase(text, substring, start);
  return caseSensitive ? FastPosBack(text, substring, start)
                       : FastPosBack(UpperAscii(text), UpperAscii(substring), start);
}

QString StripQuotes(const QString& text) {
  const bool quoted =
      text.size() >= 3 && text.front() == text.back() && (text[0] == u'"' || text[0] == u'\'');
  return quoted ? text.mid(1, text.size() - 2) : text;
}

QString QuoteString(const QString& text, bool onlyWhenBlank) { return Enclose(text, u'\'', onlyWhenBlank); }
QString DoubleQuoteString(const QString& text, bool onlyWhenBlank) {
  return Enclose(text, u'"', onlyWhenBlank);
}

QString SuperFastStringReplace(const QString& text, QStringView oldPattern, QStringView newPattern,
                               TReplaceFlags flags) {
  const std::vector<qsizetype> matches = FindMatches(
      text, oldPattern, flags.Contains(TReplaceFlag::rfIgnoreCase) ? Qt::CaseInsensitive : Qt::CaseSensitive,
      flags.Contains(TReplaceFlag::rfReplaceAll));
  if (matches.empty()) return text;

  const QStringView source = text;
  QString result;
  result.reserve(text.size() + (newPattern.size() - oldPattern.size()) * std::ssize(matches));
  qsizetype copied = 0;
  for (const qsizetype match : matches) {
    result += source.sliced(copied, match - copied);
    result += newPattern;
    copied = match + oldPattern.size();
  }
  return result += source.sliced(copied);
}

QString FastReplace(const QString& text, QStringView oldPattern, QStringView newPattern, bool caseSensitive) {
  TReplaceFlags flags = {TReplaceFlag::rfReplaceAll};
  if (!caseSensitive) flags.Include(TReplaceFlag::rfIgnoreCase);
  return SuperFastStringReplace(text, oldPattern, newPattern, flags);
}

void FastReplaceChar(QString& text, QChar oldCharacter, QChar newCharacter) {
  text.replace(oldCharacter, newCharacter);
}

bool StrIsBool(QStringView text) {
  bool value = false;
  return TryTextToBoolean(text, value);
}

bool StrIsFloat(QStringView text) {
  double value = 0;
  return TryLocaleTextToNumber(text, value);
}

bool StrIsInt(QStringView text) {
  qint64 value = 0;
  return TryTextToInteger(text, value) && std::in_range<qint32>(value);
}

bool StrIsChr(QStringView text) { return text.size() == 1; }

bool DoesStringHaveWhitespace(QStringView text) {
  return std::ranges::any_of(text, [](QChar c) { return u"\t\n\r "_s.contains(c); });
}

bool IsStringMultiline(QStringView text) {
  const qsizetype first = text.indexOf(u'\n');
  return first >= 0 && first < text.size() - 1;
}

}  // namespace Tarvo
