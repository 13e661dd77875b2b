// The names of log archives.
#pragma once

#include <QString>

namespace Tarvo {

// In place of what is not a letter, a digit or "_", the file name gets "_". The folder and the extension
// stay; the older rule, under which there are archives still, also replaces blanks and "-", and drops the
// extension.
QString SanitiseTextOld(const QString& fileName);
QString SanitiseText(const QString& fileName);  // likewise without the extension
QString SanitiseLogFileName(const QString& fileName);

bool IsKQLogArchiveDB(const QString& fileName);  // by its extension

// Titles in one line and without quotes.
QString SafeSQLString(QString text);

}  // namespace Tarvo
