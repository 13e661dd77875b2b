// The names of log archives.
#pragma once

#include "Utils/StringList.h"

namespace Tarvo {

// The name without the extension. What is no letter, digit, blank, point, "_" or "-" becomes "_"; the folder
// stays.
QString SanitiseText(const QString& fileName);
QString SanitiseLogFileName(const QString& fileName);  // the same with the extension
// The same by older rules, under which there are archives still: they keep plain letters only.
TStringList FormerSanitisedTexts(const QString& fileName);

bool IsKQLogArchiveDB(const QString& fileName);  // by its extension

// Titles in one line and without quotes.
QString SafeSQLString(QString text);

}  // namespace Tarvo
