#include "Utils/XML/XSLT.h"

#include <cstdarg>
#include <mutex>
#include <optional>

#include <libxslt/security.h>
#include <libxslt/transform.h>
#include <libxslt/variables.h>
#include <libxslt/xsltutils.h>

#include "Utils/Exceptions.h"
#include "Utils/ReplaceFile.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

// What the library reports to this thread, while somebody listens.
thread_local QByteArray* Messages = nullptr;

void KeepMessage(void*, const char* format, ...) {
  if (!Messages) return;
  va_list values;
  va_start(values, format);
  Messages->append(QString::vasprintf(format, values).toUtf8());
  va_end(values);
}

// Collects the library's messages while it lives.
class TMessageScope {
 public:
  TMessageScope() {
    Messages = &FMessages;
    xmlSetGenericErrorFunc(nullptr, KeepMessage);  // of this thread
  }
  ~TMessageScope() {
    Messages = nullptr;
    xmlSetGenericErrorFunc(nullptr, nullptr);
  }
  [[noreturn]] void Fail() const { throw EException(QString::fromUtf8(FMessages).trimmed()); }

 private:
  QByteArray FMessages;
};

// For all threads and transformations of this process.
void PrepareLibrary() {
  static std::once_flag once;
  std::call_once(once, [] {
    xsltSetGenericErrorFunc(nullptr, KeepMessage);
    xsltSecurityPrefs* rights = xsltNewSecurityPrefs();
    for (const auto right : {XSLT_SECPREF_WRITE_FILE, XSLT_SECPREF_CREATE_DIRECTORY,
                             XSLT_SECPREF_READ_NETWORK, XSLT_SECPREF_WRITE_NETWORK})
      xsltSetSecurityPrefs(rights, right, xsltSecurityForbid);
    xsltSetDefaultSecurityPrefs(rights);
    xmlSetExternalEntityLoader(xmlNoNetExternalEntityLoader);
  });
}

}  // namespace

TXSLTemplate::TXSLTemplate(const TXMLDocument& styleSheet) {
  PrepareLibrary();
  const TMessageScope messages;
  xmlDoc* copy = xmlCopyDoc(static_cast<xmlDoc*>(styleSheet.FNode), 1);
  xsltStylesheet* parsed = xsltParseStylesheetDoc(copy);  // takes the copy over, unless it fails
  if (!parsed) xmlFreeDoc(copy);
  if (!parsed) messages.Fail();
  FStyleSheet.reset(parsed, [](xsltStylesheet* sheet) { xsltFreeStylesheet(sheet); });
  if (parsed->errors > 0) messages.Fail();
}

QByteArray TXSLTemplate::Transform(const TXMLDocument& document,
                                   const std::map<QString, QString>& parameters) const {
  auto* sheet = static_cast<xsltStylesheet*>(FStyleSheet.get());
  const TMessageScope messages;
  auto* source = static_cast<xmlDoc*>(document.FNode);
  const std::unique_ptr<xsltTransformContext, decltype(&xsltFreeTransformContext)> context(
      xsltNewTransformContext(sheet, source), xsltFreeTransformContext);
  for (const auto& [name, value] : parameters)
    xsltQuoteOneUserParam(context.get(), reinterpret_cast<const xmlChar*>(name.toUtf8().data()),
                          reinterpret_cast<const xmlChar*>(value.toUtf8().data()));
  const std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)> result(
      xsltApplyStylesheetUser(sheet, source, nullptr, nullptr, nullptr, context.get()), xmlFreeDoc);
  if (!result || context->state != XSLT_STATE_OK) messages.Fail();
  xmlChar* text = nullptr;
  int size = 0;
  const bool isWritten = xsltSaveResultToString(&text, &size, result.get(), sheet) == 0;
  const QByteArray output(reinterpret_cast<char*>(text), size);
  xmlFree(text);
  if (!isWritten) messages.Fail();
  return output;
}

bool TransformXMLtoHTML(const QString& htmlFileName, const QString& xslFileName, const TXMLDocument& document,
                        QString& errorText) {
  errorText.clear();
  TXMLDocument styleSheet;
  if (!styleSheet.LoadFromFile(xslFileName)) {
    const TXMLParseError& error = styleSheet.GetParseError();
    errorText = u"Error parsing xslt file - reason: "_s + error.Reason + u", source text: "_s +
                error.SourceText + u"\r\nXSLT file: "_s + xslFileName;
    return false;
  }
  std::optional<TXSLTemplate> sheet;
  try {
    sheet.emplace(styleSheet);
  } catch (const EException& error) {
    errorText = u"Error assigning stylesheet : "_s + error.GetMessage();
    return false;
  }
  try {
    ReplaceFile(htmlFileName, sheet->Transform(document));
  } catch (const EException& error) {
    errorText = u"Error transforming xml : "_s + error.GetMessage();
    return false;
  }
  return true;
}

}  // namespace Tarvo
