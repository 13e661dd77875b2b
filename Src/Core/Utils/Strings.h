// Searching texts, cutting pieces out of them, trimming, quoting and replacing.
//
// Positions count from 1 and are 0 where there is nothing. An occurrence is a number too: 1 is the first.
// Where letter case is ignored, that means A to Z, except when replacing, where it means all letters.
#pragma once

#include <functional>

#include "Utils/Enums.h"
#include "Utils/StringList.h"

namespace Tarvo {

// The lines of a text; CR LF, LF and CR end one. An empty text is one empty line, and CR LF at the end of a
// text is followed by one.
TStringList SplitStr(QStringView text);

// Searching, from a position on.
qsizetype FastPos(QStringView text, QStringView substring, qsizetype start = 1);
qsizetype FastPosNoCase(QStringView text, QStringView substring, qsizetype start = 1);
qsizetype FastPosBack(QStringView text, QStringView substring, qsizetype start = 1);  // the last one
qsizetype SmartPos(QStringView substring, QStringView text, bool caseSensitive, qsizetype start = 1,
                   bool forward = true);
qsizetype FastCharPos3(QStringView text, QChar a, QChar b, QChar c, qsizetype start = 1);  // any of the three

qsizetype StrCountSubStr(QStringView text, QStringView substring);  // without overlap
qsizetype StrOccurrencesChar(QStringView text, QChar character);
// The position behind the occurrence, or -1.
qsizetype StrPosChar(QStringView text, QChar character, qsizetype occurrence);

// Cutting out. An occurrence at the very end of the text does not count.
QString StrBeforeChar(QStringView text, QChar character, qsizetype occurrence);
QString StrAfterChar(QStringView text, QChar character, qsizetype occurrence);
QString StrBeforeLastChar(QStringView text, QChar character);
QString StrAfterLastChar(QStringView text, QChar character);

// What stands between the given occurrence of one marker and the given one, counted from there, of the other.
// As the 0th occurrence of the first marker counts the beginning of a text that does not begin with it.
QString StrBetweenChar(QStringView text, QChar before, qsizetype beforeOccurrence, QChar after,
                       qsizetype afterOccurrence);
QString StrBetween(QStringView text, QStringView before, QStringView after, qsizetype beforeOccurrence,
                   qsizetype afterOccurrence);
QString StrBetween(QStringView text, QStringView before, QStringView after, bool ignoreCase = false);

// Takes up to the given number of characters off the text, and ends behind the last split character in them.
QString SplitLongString(QString& text, QChar splitCharacter, qsizetype maxLength);

// The text with the ending or beginning, or without it. Letter case is ignored.
QString StrEnsureLast(const QString& text, const QString& suffix);
QString StrEnsureLastIsnt(const QString& text, QStringView suffix);
QString StrEnsureFirst(const QString& text, const QString& prefix);

// An empty text stays empty.
void EnsureLastChar(QString& text, QChar character);
void EnsureFirstChar(QString& text, QChar character);
void EnsureLastCharNot(QString& text, QChar character);   // removes all of them
void EnsureFirstCharNot(QString& text, QChar character);  // likewise, but never the whole text

QString PadString(const QString& text, qsizetype length, bool padLeft, QChar pad);
QString SpaceString(qsizetype count);

// Without one pair of equal quotes, single or double, around a text of three characters or more.
QString StripQuotes(const QString& text);
// The same, then in quotes of the given kind: always, or only when there is a blank in it.
QString QuoteString(const QString& text, bool onlyWhenBlank);
QString DoubleQuoteString(const QString& text, bool onlyWhenBlank);

// Replacing. An empty pattern is found nowhere.
enum class TReplaceFlag { rfReplaceAll, rfIgnoreCase };
using TReplaceFlags = TSet<TReplaceFlag>;
QString SuperFastStringReplace(const QString& text, QStringView oldPattern, QStringView newPattern,
                               TReplaceFlags flags);
QString FastReplace(const QString& text, QStringView oldPattern, QStringView newPattern, bool caseSensitive);
void FastReplaceChar(QString& text, QChar oldCharacter, QChar newCharacter);

// Puts in place of each section, with its tags, what the function makes of the text between them. Sections do
// not nest.
QString FastTagReplace(const QString& text, QStringView startTag, QStringView endTag,
                       const std::function<QString(const QString& innerText)>& replace);

// Whether a text converts; numbers in their locale form.
bool StrIsBool(QStringView text);
bool StrIsFloat(QStringView text);
bool StrIsInt(QStringView text);
bool StrIsChr(QStringView text);

bool DoesStringHaveWhitespace(QStringView text);
bool IsStringMultiline(QStringView text);  // a line feed at the very end does not count

}  // namespace Tarvo
