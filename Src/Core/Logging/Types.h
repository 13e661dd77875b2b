// How a log is exported.
#pragma once

#include "Utils/Enums.h"

namespace Tarvo {

enum class TExportFormat { efXML, efHTML, efText };
enum class TLogExportHtmlTheme { Dark, Light, Unset };
enum class TLogExportHTMLStyle { Flat, Tree, Custom };

enum class TKQLogExportOption {
  eoErrorActionsOnly,
  eoIncludeHiddedActions,
  eoIncludeActionOutput,
  eoIncludeActionType,
  eoIncludeActionStartTime,
  eoIncludeActionEndTime,
  eoIncludeActionRunTime,
  eoIncludeXMLRoot,
  eoIncludeSummary,
  eoIncludeHeading,
  eoExportFromRoot,
  eoExportFromTarget,
  eoIncludeLineNumbers,
  eoIncludeSearch
};
using TKQLogExportOptions = TSet<TKQLogExportOption>;

}  // namespace Tarvo
