// Searching texts, quoting and replacing; ForHosts/Strings.h has more.
//
// Positions count from 1 and are 0 where there is nothing. Where letter case is ignored, that means A to Z,
// except when replacing, where it means all letters.
#pragma once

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

// Whether a text converts; numbers in their locale form.
bool StrIsBool(QStringView text);
bool StrIsFloat(QStringView text);
bool StrIsInt(QStringView text);
bool StrIsChr(QStringView text);

bool DoesStringHaveWhitespace(QStringView text);
bool IsStringMultiline(QStringView text);  // a line feed at the very end does not count

}  // namespace Tarvo
