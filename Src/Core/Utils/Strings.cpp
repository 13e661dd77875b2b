#include "Utils/Strings.h"

#include <algorithm>

#include <QStringMatcher>

#include "Utils/Exceptions.h"
#include "Utils/TypeConversions.h"

namespace Tarvo {

namespace {

void Require(bool condition, QStringView message) {
  if (!condition) throw EException(message.toString());
}

// The index of the n-th place, from the given one on, where the marker stands; -1 when there are fewer.
// Places may overlap.
qsizetype IndexOfOccurrence(QStringView text, QStringView marker, qsizetype n, qsizetype from = 0) {
  qsizetype index = from - 1;
  while (n-- > 0) {
    index = text.indexOf(marker, index + 1);
    if (index < 0) return -1;
  }
  return index;
}

// The index of the n-th occurrence of a character, unless it is the text's last character.
qsizetype IndexOfInnerChar(QStringView text, QChar character, qsizetype n) {
  const qsizetype index = IndexOfOccurrence(text, QStringView(&character, 1), n);
  return index == text.size() - 1 ? -1 : index;
}

qsizetype LastIndexOfInnerChar(QStringView text, QChar character) {
  return text.isEmpty() ? -1 : text.chopped(1).lastIndexOf(character);
}

QString TextBefore(QStringView text, qsizetype index) {
  return index < 0 ? QString() : text.left(index).toString();
}

QString TextAfter(QStringView text, qsizetype index) {
  return index < 0 ? QString() : text.mid(index + 1).toString();
}

QString TextBetween(QStringView text, QStringView before, qsizetype beforeOccurrence, QStringView after,
                    qsizetype afterOccurrence) {
  qsizetype begin = 0;
  if (beforeOccurrence == 0) {
    if (text.startsWith(before)) return {};
  } else {
    begin = IndexOfOccurrence(text, before, beforeOccurrence);
    if (begin < 0) return {};
    begin += before.size();
  }
  const qsizetype end = afterOccurrence == 0 ? -1 : IndexOfOccurrence(text, after, afterOccurrence, begin);
  return end < 0 ? QString() : text.sliced(begin, end - begin).toString();
}

bool EndsWithAscii(QStringView text, QStringView suffix) {
  return SameAscii(text.right(suffix.size()), suffix);
}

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

qsizetype FastCharPos3(QStringView text, QChar a, QChar b, QChar c, qsizetype start) {
  for (qsizetype i = std::max<qsizetype>(start, 1); i <= text.size(); ++i)
    if (const QChar found = text[i - 1]; found == a || found == b || found == c) return i;
  return 0;
}

qsizetype StrCountSubStr(QStringView text, QStringView substring) {
  return std::ssize(FindMatches(text, substring, Qt::CaseSensitive));
}

qsizetype StrOccurrencesChar(QStringView text, QChar character) { return text.count(character); }

qsizetype StrPosChar(QStringView text, QChar character, qsizetype occurrence) {
  Require(occurrence >= 1, u"Occurance for StrOccurancePos can not be less than 1");
  Require(!character.isNull(), u"Char for StrOccurance can not be blank");
  const qsizetype index = IndexOfOccurrence(text, QStringView(&character, 1), occurrence);
  return index < 0 ? -1 : index + 2;
}

QString StrBeforeChar(QStringView text, QChar character, qsizetype occurrence) {
  Require(occurrence >= 1, u"Occurance for StrBefore can not be less than 1");
  Require(!character.isNull(), u"Before for StrBefore can not be blank");
  return TextBefore(text, IndexOfInnerChar(text, character, occurrence));
}

QString StrAfterChar(QStringView text, QChar character, qsizetype occurrence) {
  Require(occurrence >= 1, u"Occurance for StrAfter can not be less than 1");
  Require(!character.isNull(), u"After for StrAfter can not be blank");
  return TextAfter(text, IndexOfInnerChar(text, character, occurrence));
}

QString StrBeforeLastChar(QStringView text, QChar character) {
  return TextBefore(text, LastIndexOfInnerChar(text, character));
}

QString StrAfterLastChar(QStringView text, QChar character) {
  return TextAfter(text, LastIndexOfInnerChar(text, character));
}

QString StrBetweenChar(QStringView text, QChar before, qsizetype beforeOccurrence, QChar after,
                       qsizetype afterOccurrence) {
  Require(beforeOccurrence >= 0, u"BeforeOccurance for StrBetweenChar can not be less than 0");
  Require(!before.isNull(), u"Before for StrBetweenChar can not be blank");
  Require(afterOccurrence >= 0, u"AfterOccurance for StrBetweenChar can not be less than 0");
  Require(!after.isNull(), u"After for StrBetweenChar can not be blank");
  return TextBetween(text, QStringView(&before, 1), beforeOccurrence, QStringView(&after, 1),
                     afterOccurrence);
}

QString StrBetween(QStringView text, QStringView before, QStringView after, qsizetype beforeOccurrence,
                   qsizetype afterOccurrence) {
  Require(beforeOccurrence >= 0, u"BeforeOccurance for StrBetween can not be less than 0");
  Require(!before.isEmpty(), u"Before for StrBetween can not be blank");
  Require(afterOccurrence >= 0, u"AfterOccurance for StrBetween can not be less than 0");
  Require(!after.isEmpty(), u"After for StrBetween can not be blank");
  return TextBetween(text, before, beforeOccurrence, after, afterOccurrence);
}

QString StrBetween(QStringView text, QStringView before, QStringView after, bool ignoreCase) {
  const qsizetype found = SmartPos(before, text, !ignoreCase);
  const qsizetype begin = found + before.size();
  const qsizetype end = found == 0 ? 0 : SmartPos(after, text, !ignoreCase, begin);
  return end == 0 ? QString() : text.sliced(begin - 1, end - begin).toString();
}

QString SplitLongString(QString& text, QChar splitCharacter, qsizetype maxLength) {
  QString head = text.left(maxLength);
  const qsizetype last = head.lastIndexOf(splitCharacter);
  if (last >= 0) head.truncate(last + 1);
  text.remove(0, head.size());
  return head;
}

QString StrEnsureLast(const QString& text, const QString& suffix) {
  return EndsWithAscii(text, suffix) ? text : text + suffix;
}

QString StrEnsureLastIsnt(const QString& text, QStringView suffix) {
  return EndsWithAscii(text, suffix) ? text.chopped(suffix.size()) : text;
}

QString StrEnsureFirst(const QString& text, const QString& prefix) {
  return SameAscii(QStringView(text).left(prefix.size()), prefix) ? text : prefix + text;
}

void EnsureLastChar(QString& text, QChar character) {
  if (!text.isEmpty() && !text.endsWith(character)) text += character;
}

void EnsureFirstChar(QString& text, QChar character) {
  if (!text.isEmpty() && !text.startsWith(character)) text.prepend(character);
}

void EnsureLastCharNot(QString& text, QChar character) {
  while (text.endsWith(character)) text.chop(1);
}

void EnsureFirstCharNot(QString& text, QChar character) {
  qsizetype count = 0;
  while (count < text.size() - 1 && text[count] == character) ++count;
  text.remove(0, count);
}

QString PadString(const QString& text, qsizetype length, bool padLeft, QChar pad) {
  return padLeft ? text.rightJustified(length, pad) : text.leftJustified(length, pad);
}

QString SpaceString(qsizetype count) { return QString(std::max<qsizetype>(count, 0), u' '); }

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

QString FastTagReplace(const QString& text, QStringView startTag, QStringView endTag,
                       const std::function<QString(const QString& innerText)>& replace) {
  Assert(replace != nullptr);
  if (startTag.isEmpty() || endTag.isEmpty()) return text;

  const QStringView source = text;
  QString result;
  result.reserve(text.size());
  qsizetype copied = 0;
  for (;;) {
    const qsizetype section = source.indexOf(startTag, copied);
    if (section < 0) break;
    const qsizetype inner = section + startTag.size(), end = source.indexOf(endTag, inner);
    if (end < 0) break;
    result += source.sliced(copied, section - copied);
    result += replace(text.sliced(inner, end - inner));
    copied = end + endTag.size();
  }
  return result += source.sliced(copied);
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
