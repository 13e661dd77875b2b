#include "Utils/ForHosts/Strings.h"

#include <algorithm>

#include "Utils/Exceptions.h"
#include "Utils/Strings.h"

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

}  // namespace

qsizetype FastCharPos3(QStringView text, QChar a, QChar b, QChar c, qsizetype start) {
  for (qsizetype i = std::max<qsizetype>(start, 1); i <= text.size(); ++i)
    if (const QChar found = text[i - 1]; found == a || found == b || found == c) return i;
  return 0;
}

qsizetype StrCountSubStr(QStringView text, QStringView substring) {
  qsizetype count = 0;
  for (qsizetype i = FastPos(text, substring); i > 0; i = FastPos(text, substring, i + substring.size()))
    ++count;
  return count;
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

}  // namespace Tarvo
