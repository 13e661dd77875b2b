#include <algorithm>
#include <cstring>

#include "Scripting/VBScript/BuiltIns.h"
#include "Utils/Encodings.h"
#include "Utils/Text.h"

namespace Tarvo::VBScript {

namespace {

using enum TScriptErrorNumber;
using TValues = std::span<TValue>;

// Null makes the result of most of these functions Null.
template <class F>
TValue WithText(const TValue& value, F function) {
  const TValue plain = value.ToPlain();
  return plain.IsNull() ? plain : TValue(function(plain.ToText()));
}

qsizetype CheckCount(qint64 count) {
  if (count < 0) throw EScriptError(InvalidCall);
  return qsizetype(count);
}

qsizetype CheckPosition(qint64 position) {
  if (position < 1) throw EScriptError(InvalidCall);
  return qsizetype(position);
}

Qt::CaseSensitivity CompareMode(TValues arguments, size_t index) {
  const qint64 mode = WholeOr(arguments, index, 0);
  if (mode < 0 || mode > 2) throw EScriptError(InvalidCall);
  return mode == 1 ? Qt::CaseInsensitive : Qt::CaseSensitive;
}

// The characters that a letter code means: 0 to 255 are those of Windows.
QString CharacterOf(qint64 code) {
  if (code < 0 || code > 255) throw EScriptError(InvalidCall);
  return DecodeText(QByteArray(1, char(code)), TTextEncoding::Ansi);
}

qint64 CodeOf(const QString& text) {
  if (text.isEmpty()) throw EScriptError(InvalidCall);
  return quint8(EncodeText(text.left(1), TTextEncoding::Ansi).at(0));
}

// Texts as bytes, two for each character. What ends in the middle of one gets a last byte of 0.
QByteArray ToBytes(const QString& text) {
  return {reinterpret_cast<const char*>(text.utf16()), text.size() * 2};
}

QString FromBytes(const QByteArray& bytes) {
  QString text((bytes.size() + 1) / 2, QChar(0));
  std::memcpy(text.data(), bytes.constData(), size_t(bytes.size()));
  return text;
}

TValue Left(TFrame&, TValues arguments) {
  const qsizetype count = CheckCount(arguments[1].ToWhole());
  return WithText(arguments[0], [&](const QString& text) { return text.left(count); });
}

TValue Right(TFrame&, TValues arguments) {
  const qsizetype count = CheckCount(arguments[1].ToWhole());
  return WithText(arguments[0], [&](const QString& text) { return text.right(count); });
}

TValue Mid(TFrame&, TValues arguments) {
  const qsizetype start = CheckPosition(arguments[1].ToWhole()) - 1;
  const qsizetype count = CheckCount(WholeOr(arguments, 2, std::numeric_limits<qint32>::max()));
  return WithText(arguments[0], [&](const QString& text) { return text.mid(start, count); });
}

TValue LeftB(TFrame&, TValues arguments) {
  const qsizetype count = CheckCount(arguments[1].ToWhole());
  return WithText(arguments[0], [&](const QString& text) { return FromBytes(ToBytes(text).left(count)); });
}

TValue RightB(TFrame&, TValues arguments) {
  const qsizetype count = CheckCount(arguments[1].ToWhole());
  return WithText(arguments[0], [&](const QString& text) { return FromBytes(ToBytes(text).right(count)); });
}

TValue MidB(TFrame&, TValues arguments) {
  const qsizetype start = CheckPosition(arguments[1].ToWhole()) - 1;
  const qsizetype count = CheckCount(WholeOr(arguments, 2, std::numeric_limits<qint32>::max()));
  return WithText(arguments[0],
                  [&](const QString& text) { return FromBytes(ToBytes(text).mid(start, count)); });
}

TValue LengthOf(const TValue& value, int unit) {
  const TValue plain = value.ToPlain();
  return plain.IsNull() ? plain : TValue(TKind::Long, qint64(plain.ToText().size()) * unit);
}

TValue Len(TFrame&, TValues arguments) { return LengthOf(arguments[0], 1); }
TValue LenB(TFrame&, TValues arguments) { return LengthOf(arguments[0], 2); }

TValue LCase(TFrame&, TValues arguments) {
  return WithText(arguments[0], [](const QString& text) { return LowerLetters(text); });
}

TValue UCase(TFrame&, TValues arguments) {
  return WithText(arguments[0], [](const QString& text) { return UpperLetters(text); });
}

// Only blanks count, unlike elsewhere.
QString WithoutBlanks(QStringView text, bool atBegin, bool atEnd) {
  while (atBegin && text.startsWith(u' ')) text = text.sliced(1);
  while (atEnd && text.endsWith(u' ')) text.chop(1);
  return text.toString();
}

TValue LTrim(TFrame&, TValues arguments) {
  return WithText(arguments[0], [](const QString& text) { return WithoutBlanks(text, true, false); });
}

TValue RTrim(TFrame&, TValues arguments) {
  return WithText(arguments[0], [](const QString& text) { return WithoutBlanks(text, false, true); });
}

TValue TrimBoth(TFrame&, TValues arguments) {
  return WithText(arguments[0], [](const QString& text) { return WithoutBlanks(text, true, true); });
}

TValue Repeat(qint64 count, QChar character) {
  if (count > LongestText) throw EScriptError(OutOfStringSpace);
  return TValue(QString(CheckCount(count), character));
}

TValue Space(TFrame&, TValues arguments) { return Repeat(arguments[0].ToWhole(), u' '); }

// String(5, "ab") and String(5, 97) are "aaaaa".
TValue RepeatCharacter(TFrame&, TValues arguments) {
  const TValue character = arguments[1].ToPlain();
  if (character.IsNull()) return character;
  const QString text =
      character.GetKind() == TKind::Text ? character.GetText() : CharacterOf(character.ToWhole() & 0xFF);
  if (text.isEmpty()) throw EScriptError(InvalidCall);
  return Repeat(arguments[0].ToWhole(), text[0]);
}

TValue StrReverse(TFrame&, TValues arguments) {
  QString text = arguments[0].ToText();
  std::ranges::reverse(text);
  return TValue(text);
}

TValue Chr(TFrame&, TValues arguments) { return TValue(CharacterOf(arguments[0].ToWhole())); }

TValue ChrW(TFrame&, TValues arguments) {
  const qint64 code = arguments[0].ToWhole();
  if (code < -32768 || code > 65535) throw EScriptError(InvalidCall);
  return TValue(QString(QChar(char16_t(code))));
}

TValue ChrB(TFrame&, TValues arguments) {
  return TValue(QString(QChar(char16_t(arguments[0].ToWhole(TKind::Byte)))));
}

TValue Asc(TFrame&, TValues arguments) { return {TKind::Integer, CodeOf(arguments[0].ToText())}; }

qint64 FirstUnit(const TValue& value) {
  const QString text = value.ToText();
  if (text.isEmpty()) throw EScriptError(InvalidCall);
  return text[0].unicode();
}

TValue AscW(TFrame&, TValues arguments) { return {TKind::Integer, qint64(qint16(FirstUnit(arguments[0])))}; }
TValue AscB(TFrame&, TValues arguments) { return {TKind::Byte, FirstUnit(arguments[0]) & 0xFF}; }

// InStr([start,] text, wanted[, mode]): a number in front is the start.
template <class F>
TValue FindInText(TValues arguments, F find) {
  const bool hasStart = arguments.size() > 2;
  const qsizetype start = hasStart ? CheckPosition(WholeOr(arguments, 0, 1)) : 1;
  const TValue text = arguments[hasStart ? 1 : 0].ToPlain(), wanted = arguments[hasStart ? 2 : 1].ToPlain();
  if (text.IsNull() || wanted.IsNull()) return TValue::Null();
  return {TKind::Long, qint64(find(text.ToText(), wanted.ToText(), start, CompareMode(arguments, 3)))};
}

TValue InStr(TFrame&, TValues arguments) {
  return FindInText(arguments, [](const QString& text, const QString& wanted, qsizetype start, auto mode) {
    return start > text.size() ? 0 : text.indexOf(wanted, start - 1, mode) + 1;
  });
}

TValue InStrB(TFrame&, TValues arguments) {
  return FindInText(arguments, [](const QString& text, const QString& wanted, qsizetype start, auto) {
    // A single byte is a character whose other byte is 0.
    QByteArray bytes = ToBytes(wanted);
    if (bytes.size() == 2 && bytes[1] == '\0') bytes.chop(1);
    return ToBytes(text).indexOf(bytes, start - 1) + 1;
  });
}

TValue InStrRev(TFrame&, TValues arguments) {
  const TValue text = arguments[0].ToPlain(), wanted = arguments[1].ToPlain();
  if (text.IsNull() || wanted.IsNull()) return TValue::Null();
  const qint64 start = WholeOr(arguments, 2, -1);
  if (start == 0 || start < -1) throw EScriptError(InvalidCall);
  const QString searched = text.ToText(), pattern = wanted.ToText();
  if (start > searched.size() || searched.isEmpty()) return {TKind::Long, qint64(0)};
  const QStringView part = QStringView(searched).left(start < 0 ? searched.size() : start);
  if (pattern.isEmpty()) return {TKind::Long, qint64(part.size())};
  return {TKind::Long, qint64(part.lastIndexOf(pattern, -1, CompareMode(arguments, 3))) + 1};
}

TValue StrComp(TFrame&, TValues arguments) {
  const TValue left = arguments[0].ToPlain(), right = arguments[1].ToPlain();
  if (left.IsNull() || right.IsNull()) return TValue::Null();
  const int order = CompareMode(arguments, 2) == Qt::CaseInsensitive
                        ? CompareLetters(left.ToText(), right.ToText())
                        : left.ToText().compare(right.ToText());
  return {TKind::Integer, qint64(order < 0 ? -1 : order > 0)};
}

// Replace(text, old, new[, start[, count[, mode]]]): what stands before the start is left out of the result.
TValue Replace(TFrame&, TValues arguments) {
  for (const TValue& text : arguments.first(3))
    if (text.IsNull()) throw EScriptError(InvalidUseOfNull);
  const QString wanted = arguments[1].ToText(), replacement = arguments[2].ToText();
  const QString text = arguments[0].ToText().mid(CheckPosition(WholeOr(arguments, 3, 1)) - 1);
  const qint64 count = WholeOr(arguments, 4, -1);
  const Qt::CaseSensitivity mode = CompareMode(arguments, 5);
  if (count < -1) throw EScriptError(InvalidCall);
  if (wanted.isEmpty()) return TValue(text);

  QString result;
  qsizetype position = 0;
  for (qint64 replaced = 0; replaced != count; ++replaced) {
    const qsizetype found = text.indexOf(wanted, position, mode);
    if (found < 0) break;
    result += QStringView(text).sliced(position, found - position);
    result += replacement;
    position = found + wanted.size();
  }
  result += QStringView(text).sliced(position);
  return TValue(result);
}

TValue ArrayOf(std::vector<TValue> items) { return TValue(std::make_shared<TArray>(std::move(items))); }

TValue Split(TFrame&, TValues arguments) {
  const QString text = arguments[0].ToText();
  const QString delimiter = ArgumentOr(arguments, 1, TValue(u" "_s)).ToText();
  const qint64 count = WholeOr(arguments, 2, -1);
  const Qt::CaseSensitivity mode = CompareMode(arguments, 3);
  if (count < -1) throw EScriptError(InvalidCall);
  std::vector<TValue> items;
  if (text.isEmpty() || count == 0) return ArrayOf(std::move(items));

  qsizetype position = 0;
  while (!delimiter.isEmpty() && qint64(items.size()) + 1 != count) {
    const qsizetype found = text.indexOf(delimiter, position, mode);
    if (found < 0) break;
    items.emplace_back(text.sliced(position, found - position));
    position = found + delimiter.size();
  }
  items.emplace_back(text.sliced(position));
  return ArrayOf(std::move(items));
}

const std::vector<TValue>& ItemsOf(const TValue& value) {
  if (value.GetKind() != TKind::Array || value.GetArray()->GetDimensions() != 1)
    throw EScriptError(TypeMismatch);
  return value.GetArray()->GetItems();
}

TValue JoinItems(TFrame&, TValues arguments) {
  const QString delimiter = ArgumentOr(arguments, 1, TValue(u" "_s)).ToText();
  QString result;
  bool isFirst = true;
  for (const TValue& item : ItemsOf(arguments[0])) {
    if (!std::exchange(isFirst, false)) result += delimiter;
    result += item.ToText();
  }
  return TValue(result);
}

TValue Filter(TFrame&, TValues arguments) {
  const QString wanted = arguments[1].ToText();
  const bool isIncluding = ArgumentOr(arguments, 2, TValue(true)).ToBoolean();
  const Qt::CaseSensitivity mode = CompareMode(arguments, 3);
  std::vector<TValue> items;
  for (const TValue& item : ItemsOf(arguments[0]))
    if (item.ToText().contains(wanted, mode) == isIncluding) items.push_back(item);
  return ArrayOf(std::move(items));
}

// "%20" for a blank, "%u20AC" for what has no byte.
TValue Escape(TFrame&, TValues arguments) {
  QString result;
  for (const QChar c : arguments[0].ToText()) {
    const char16_t unit = c.unicode();
    if ((unit < 128 && c.isLetterOrNumber()) || u"@*_+-./"_s.contains(c))
      result += c;
    else
      result += (unit < 256 ? u"%"_s : u"%u"_s) +
                QString::number(unit, 16).toUpper().rightJustified(unit < 256 ? 2 : 4, u'0');
  }
  return TValue(result);
}

TValue Unescape(TFrame&, TValues arguments) {
  const QString text = arguments[0].ToText();
  QString result;
  for (qsizetype i = 0; i < text.size(); ++i) {
    const bool isLong = text[i] == u'%' && i + 1 < text.size() && text[i + 1] == u'u';
    const qsizetype begin = i + (isLong ? 2 : 1), count = isLong ? 4 : 2;
    bool isCode = text[i] == u'%' && begin + count <= text.size();
    const char16_t unit = isCode ? char16_t(text.mid(begin, count).toUShort(&isCode, 16)) : char16_t(0);
    result += isCode ? QChar(unit) : text[i];
    if (isCode) i = begin + count - 1;
  }
  return TValue(result);
}

constexpr TBuiltIn TextFunctionTable[] = {
    {u"Asc", 1, 1, Asc},
    {u"AscB", 1, 1, AscB},
    {u"AscW", 1, 1, AscW},
    {u"Chr", 1, 1, Chr},
    {u"ChrB", 1, 1, ChrB},
    {u"ChrW", 1, 1, ChrW},
    {u"Escape", 1, 1, Escape},
    {u"Filter", 2, 4, Filter},
    {u"InStr", 2, 4, InStr},
    {u"InStrB", 2, 4, InStrB},
    {u"InStrRev", 2, 4, InStrRev},
    {u"Join", 1, 2, JoinItems},
    {u"LCase", 1, 1, LCase},
    {u"Left", 2, 2, Left},
    {u"LeftB", 2, 2, LeftB},
    {u"Len", 1, 1, Len},
    {u"LenB", 1, 1, LenB},
    {u"LTrim", 1, 1, LTrim},
    {u"Mid", 2, 3, Mid},
    {u"MidB", 2, 3, MidB},
    {u"Replace", 3, 6, Replace},
    {u"Right", 2, 2, Right},
    {u"RightB", 2, 2, RightB},
    {u"RTrim", 1, 1, RTrim},
    {u"Space", 1, 1, Space},
    {u"Split", 1, 4, Split},
    {u"StrComp", 2, 3, StrComp},
    {u"String", 2, 2, RepeatCharacter},
    {u"StrReverse", 1, 1, StrReverse},
    {u"Trim", 1, 1, TrimBoth},
    {u"UCase", 1, 1, UCase},
    {u"Unescape", 1, 1, Unescape},
};

}  // namespace

std::span<const TBuiltIn> TextFunctions() { return TextFunctionTable; }

}  // namespace Tarvo::VBScript
