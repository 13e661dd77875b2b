#include "Logging/Transformer.h"

#include <QCoreApplication>
#include <QFile>

#include "Options/Logging.h"
#include "Utils/Path.h"
#include "Utils/XML/XSLT.h"
#include "VariableLookup/StringExpand.h"

namespace Tarvo {

namespace {

using enum TKQLogExportOption;

const QString FlatSheet = u"ConvertLogToHTML.xsl"_s, TreeSheet = u"ConvertLogToHTMLTree.xsl"_s;

constexpr struct {
  QStringView Name;
  TKQLogExportOption Option;
} FixedParameters[] = {{u"ErrorsOnly", eoErrorActionsOnly},
                       {u"IncludeOutput", eoIncludeActionOutput},
                       {u"IncludeActionRunTime", eoIncludeActionRunTime},
                       {u"IncludeActionStartTime", eoIncludeActionStartTime},
                       {u"IncludeActionEndTime", eoIncludeActionEndTime},
                       {u"IncludeActionType", eoIncludeActionType},
                       {u"IncludeHeading", eoIncludeHeading},
                       {u"IncludeSummary", eoIncludeSummary},
                       {u"LineNumbers", eoIncludeLineNumbers},
                       {u"IncludeSearch", eoIncludeSearch}};

QString BuiltInSheet(const QString& name) {
  const QString file = QCoreApplication::applicationDirPath() + u"/Stylesheets/"_s + name;
  return QFile::exists(file) ? file : u":/Stylesheets/"_s + name;
}

QString ChooseStyleSheet(const TLogPageStyle& style) {
  if (!style.StyleSheet.isEmpty()) return style.StyleSheet;
  if (style.Style == TLogExportHTMLStyle::Flat) return BuiltInSheet(FlatSheet);
  const QString custom =
      style.Style == TLogExportHTMLStyle::Custom ? LogOptions()->GetDefaultHTMLExportTemplate() : QString();
  if (SameAscii(custom, FlatSheet)) return BuiltInSheet(FlatSheet);
  return custom.isEmpty() ? BuiltInSheet(TreeSheet) : custom;
}

// Resources of the library have names that begin with a colon.
TXSLTemplate LoadStyleSheet(const QString& fileName) {
  QFile file(fileName.startsWith(u":/") ? fileName : ToHostPath(fileName));
  if (!file.exists()) throw ExportIOException(u"Stylesheet not found: "_s + fileName);
  TXMLDocument document;
  const bool isLoaded = fileName.startsWith(u":/")
                            ? file.open(QIODevice::ReadOnly) && document.LoadFromStream(file)
                            : document.LoadFromFile(fileName);
  if (!isLoaded) throw EException(document.GetParseError().Reason + u" File : "_s + fileName);
  return TXSLTemplate(document);
}

std::map<QString, QString> GetParameters(const TLogPageStyle& style, TKQLogExportOptions options,
                                         const IStringExpand* expander) {
  const auto expand = [expander](const QString& text) {
    return expander ? expander->ExpandString(text, false) : text;
  };
  std::map<QString, QString> parameters;
  for (const QString& line : style.OtherParameters) {
    const QString name = expand(line.section(u'=', 0, 0));
    if (!name.isEmpty()) parameters[name] = expand(line.section(u'=', 1));
  }
  for (const auto& [name, option] : FixedParameters)
    parameters[name.toString()] = options.Contains(option) ? u"1"_s : u"0"_s;
  if (style.Theme != TLogExportHtmlTheme::Unset) parameters[u"Theme"_s] = EnumName(style.Theme);
  return parameters;
}

}  // namespace

bool IsBuiltIn(const TLogPageStyle& style) { return ChooseStyleSheet(style).startsWith(u":/"); }

void TransformLog(const QString& xmlFile, const QString& outputFile, const TLogPageStyle& style,
                  TKQLogExportOptions options, const IStringExpand* expander) {
  if (!QFile::exists(ToHostPath(xmlFile))) throw ExportIOException(u"XML file not found: "_s + xmlFile);
  TXMLDocument log;
  if (!log.LoadFromFile(xmlFile))
    throw ExportIOException(u"Failed to load XML file  : "_s + log.GetParseError().Reason +
                            u"\r\n File : "_s + xmlFile);
  try {
    LoadStyleSheet(ChooseStyleSheet(style))
        .TransformToFile(outputFile, log, GetParameters(style, options, expander));
  } catch (const ExportIOException&) {
    throw;
  } catch (const std::exception&) {
    throw ExportIOException(u"Error createing output file : "_s + CurrentExceptionMessage());
  }
}

}  // namespace Tarvo
