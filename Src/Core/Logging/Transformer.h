// Turns logs into pages.
#pragma once

#include "Logging/Types.h"
#include "Utils/Exceptions.h"
#include "Utils/StringList.h"

namespace Tarvo {

class IStringExpand;

class ExportIOException : public EException {
 public:
  using EException::EException;
};

// How a page looks. The flat and the tree style are built in, unless the folder "Stylesheets" beside the
// program has a file ConvertLogToHTML.xsl or ConvertLogToHTMLTree.xsl.
struct TLogPageStyle {
  TLogExportHTMLStyle Style = TLogExportHTMLStyle::Flat;   // Custom: the one of the user's log options
  TLogExportHtmlTheme Theme = TLogExportHtmlTheme::Unset;  // as the reader's system is set
  QString StyleSheet;                                      // a file of one's own, in place of the style
  TStringList OtherParameters;                             // for it: lines name=value
};

bool IsBuiltIn(const TLogPageStyle& style);

// Raises ExportIOException. What stood in the output file stays then. The expander, if there is one, is for
// the other parameters.
void TransformLog(const QString& xmlFile, const QString& outputFile, const TLogPageStyle& style,
                  TKQLogExportOptions options, const IStringExpand* expander);

}  // namespace Tarvo
