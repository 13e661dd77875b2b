// The XML files that stand beside a project file and have its name.
#pragma once

#include "Utils/XML/XML.h"

namespace Tarvo {

// The file of that extension; empty where the project has no file.
QString GetSideFileName(const QString& projectFileName, const QString& extension);

// Both hold the lock of the file. The kind is "project" or "project debugging", for messages.
// In folders like /tmp, nothing is read that somebody else has put there: it would choose values of the run.
void LoadSideFile(TXMLDocument& document, const QString& project, const QString& fileName, QStringView kind);
// A new file gets the rights and the owner of the project's.
void SaveSideFile(const TXMLDocument& document, const QString& project, const QString& fileName,
                  QStringView kind);

}  // namespace Tarvo
