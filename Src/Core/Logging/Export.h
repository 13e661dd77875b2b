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
  QString TargetID;
  QString ActionID;
  bool Recurse = true;  // also what has run below the action
};

// Gives the name of the file. Raises what keeps it from being written.
QString ExportLog(Platform::TDatabase& database, const QString& buildID, const TKQLogExport& what);

}  // namespace Tarvo
