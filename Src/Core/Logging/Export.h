// Writes the log of a run as an XML document or as an indented text.
#pragma once

#include "Logging/Types.h"
#include "Platform/Database.h"

namespace Tarvo {

struct TKQLogExport {
  TExportFormat Format = TExportFormat::efXML;
  TKQLogExportOptions Options;
  QString FileName;  // none: a new temporary file, for XML only
  QString LogTitle;  // none: that of the run
  QString ProjectFileName;
  // Either an action list, an action or, with neither, the whole run.
  QString TargetID;     // the object ID of a list, or the ID that its copies share
  QString ActionID;     // also that of its original, where copies have run
  bool Recurse = true;  // also what has run below the action
  // For pages: every message is an element of its own, all that has a line on them has its number, and the
  // root says whether the run is going on or was broken off, and whether this is only a part of it.
  bool IsForPage = false;
  // For pages of the built-in styles: without the attributes that these do not read, as each takes memory.
  bool IsForBuiltInStyle = false;
};

// Gives the name of the file. Raises what keeps it from being written.
QString ExportLog(Platform::TDatabase& database, const QString& buildID, const TKQLogExport& what);

}  // namespace Tarvo
