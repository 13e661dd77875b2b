#include "Yaml/Writing/Quoting.h"

#include <algorithm>

#include "Utils/Text.h"
#include "Yaml/Characters.h"
#include "Yaml/Escapes.h"
#include "Yaml/Reading/PlainScalars.h"

namespace Tarvo::Yaml {

namespace {

bool IsPairAt(QStringView text, qsizetype i) {
  return i + 1 < text.size() && text[i].isHighSurrogate() && text[i + 1].isLowSurrogate();
}

bool IsPrintableText(QStringView text) {
  for (qsizetype i = 0; i < text.size(); ++i) {
    if (IsPairAt(text, i))
      ++i;
    else if (!IsPrintable(text[i]))
      return false;
  }
  return true;
}

QString EscapeString(QStringView text) {
  QString result;
  for (qsizetype i = 0; i < text.size(); ++i) {
    const QChar c = text[i];
    if (IsPairAt(text, i))
      result += text.mid(i++, 2);
    else if (IsPrintable(c) && c != u'"' && c != u'\\')
      result += c;
    else
      result += EscapeCharacter(c, false);
  }
  return result;
}

// What some reader takes for null, a Boolean, the merge key or the default key.
bool IsWord(const QString& text) {
  constexpr QStringView words[] = {u"null", u"true", u"false", u"yes", u"no", u"on",
                                   u"off",  u"y",    u"n",     u"~",   u"=",  u"<<"};
  return std::ranges::any_of(words, [&](QStringView word) { return SameAscii(text, word); });
}

// What some reader takes for a number, a date or a sign of the document's structure: "017", "0o17", ".5",
// "1_000", "2001-12-14", "-", "---".
bool IsLikeNumber(QStringView text) {
  if (!QStringView(u"+-.0123456789").contains(text[0])) return false;
  const auto isLetter = [](QChar c) { return c.isLetter(); };
  const auto isDigit = [](QChar c) { return c.isDigit(); };
  const bool hasOnlyNumberSigns = std::ranges::all_of(
      text, [](QChar c) { return QStringView(u"+-._0123456789abcdefABCDEFoOxX").contains(c); });
  return hasOnlyNumberSigns && (std::ranges::any_of(text, isDigit) || std::ranges::none_of(text, isLetter));
}

bool BeginsLikeStructure(QStringView text) {
  return text.startsWith(u"- ") || text.startsWith(u"--- ") || text.startsWith(u"... ");
}

bool NeedsQuoting(const QString& text) {
  return text.isEmpty() || text.startsWith(u' ') || text.endsWith(u' ') ||
         std::ranges::any_of(text, [](QChar c) { return QStringView(u"!\"#%&'*,:>?@[]`{|}").contains(c); }) ||
         IsWord(text) || IsLikeNumber(text) || BeginsLikeStructure(text) || HasInvalidCharacters(text) ||
         PlainTextType(text, false) != TYAMLValueType::vtString;
}

}  // namespace

QString QuoteText(const QString& text, bool always) {
  if (!IsPrintableText(text) || text.contains(u'\\')) return u'"' + EscapeString(text) + u'"';
  if (!always && !NeedsQuoting(text)) return text;
  return u'\'' + QString(text).replace(u'\'', u"''"_s) + u'\'';
}

bool CanBePlain(QStringView text, bool inBrackets) {
  const auto isEndAt = [&](qsizetype i) {
    return i == text.size() || text[i] == u' ' || (inBrackets && IsFlowIndicator(text[i].unicode()));
  };
  if (isEndAt(0) || text.endsWith(u' ') || !IsPrintableText(text)) return false;
  if (text == u"---" || text == u"..." || BeginsLikeStructure(text)) return false;
  if (QStringView(u",[]{}#&*!|>'\"%@`").contains(text[0]) ||
      (u"-?:"_s.contains(text[0]) && (isEndAt(1) || (inBrackets && text[0] != u'-'))))
    return false;
  for (qsizetype i = 1; i < text.size(); ++i) {
    const QChar c = text[i];
    if ((c == u':' && isEndAt(i + 1)) || (c == u'#' && text[i - 1] == u' ') ||
        (inBrackets && (c == u'?' || IsFlowIndicator(c.unicode()))))
      return false;
  }
  return true;
}

TStringList CommentLines(const QString& comment) {
  QString text = comment;
  for (QChar& c : text) {
    if (c == u'\x85' || c == u'\x2028' || c == u'\x2029')
      c = u'\n';
    else if (!IsPrintable(c) && !c.isSurrogate() && !QStringView(u"\t\n\r\xA0").contains(c))
      c = QChar::ReplacementCharacter;
  }
  return TStringList::FromText(text);
}

bool IsPrintable(QChar c) {
  if (c < u'\x7F') return c >= u' ';
  return c > u'\xA0' && !c.isSurrogate() && c != u'\x2028' && c != u'\x2029' && c != u'\xFEFF' &&
         c < u'\xFFFE';
}

}  // namespace Tarvo::Yaml
