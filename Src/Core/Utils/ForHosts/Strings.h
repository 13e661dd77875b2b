// What hosts need besides Utils/Strings.h: finding and counting characters, cutting pieces out of texts,
// padding, and replacing sections. Positions and occurrences count from 1, as there.
#pragma once

#include <functional>

#include <QString>

namespace Tarvo {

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

// Puts in place of each section, with its tags, what the function makes of the text between them. Sections do
// not nest.
QString FastTagReplace(const QString& text, QStringView startTag, QStringView endTag,
                       const std::function<QString(const QString& innerText)>& replace);

}  // namespace Tarvo
