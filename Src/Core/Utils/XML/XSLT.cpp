#include "Utils/XML/XSLT.h"

#include <cstdarg>
#include <exception>
#include <mutex>
#include <optional>

#include <QBuffer>
#include <libxslt/imports.h>
#include <libxslt/security.h>
#include <libxslt/transform.h>
#include <libxslt/variables.h>
#include <libxslt/xsltutils.h>

#include "Utils/Exceptions.h"
#include "Utils/ReplaceFile.h"
#include "Utils/Text.h"
#include "Utils/XML/XMLSerializer.h"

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

// Takes what the library writes.
struct TStreamWriter {
  QIODevice& Stream;
  std::exception_ptr Error = {};

  // What the stream refuses is no failure here: its owner has the better message.
  static int Write(void* writer, const char* data, int size) {
    auto& [stream, error] = *static_cast<TStreamWriter*>(writer);
    try {
      stream.write(data, size);
      return size;
    } catch (...) {
      error = std::current_exception();
      return -1;
    }
  }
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

std::shared_ptr<void> TXSLTemplate::Apply(const TXMLDocument& document, const TParameters& parameters) const {
  auto* sheet = static_cast<xsltStylesheet*>(FStyleSheet.get());
  const TMessageScope messages;
  auto* source = static_cast<xmlDoc*>(document.FNode);
  const std::unique_ptr<xsltTransformContext, decltype(&xsltFreeTransformContext)> context(
      xsltNewTransformContext(sheet, source), xsltFreeTransformContext);
  for (const auto& [name, value] : parameters)
    xsltQuoteOneUserParam(context.get(), reinterpret_cast<const xmlChar*>(name.toUtf8().data()),
                          reinterpret_cast<const xmlChar*>(value.toUtf8().data()));
  std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)> result(
      xsltApplyStylesheetUser(sheet, source, nullptr, nullptr, nullptr, context.get()), xmlFreeDoc);
  if (!result || context->state != XSLT_STATE_OK) messages.Fail();
  return result;
}

void TXSLTemplate::Save(const std::shared_ptr<void>& result, QIODevice& output, bool asUtf8) const {
  auto* sheet = static_cast<xsltStylesheet*>(FStyleSheet.get());
  auto* document = static_cast<xmlDoc*>(result.get());
  if (!document->children) return;  // an empty file has no byte order mark
  const TMessageScope messages;
  const xmlChar* encoding = nullptr;
  XSLT_GET_IMPORT_PTR(encoding, sheet, encoding)
  const bool isUtf8 = asUtf8 || !encoding || xmlParseCharEncoding(Chars(encoding)) == XML_CHAR_ENCODING_UTF8;
  TStreamWriter writer{output};
  xmlOutputBuffer* buffer = xmlOutputBufferCreateIO(
      TStreamWriter::Write, nullptr, &writer, isUtf8 ? nullptr : xmlFindCharEncodingHandler(Chars(encoding)));
  xsltSaveResultTo(buffer, document, sheet);
  const bool isSaved = xmlOutputBufferClose(buffer) >= 0;
  if (writer.Error) std::rethrow_exception(writer.Error);
  if (!isSaved) messages.Fail();
}

QString TXSLTemplate::Transform(const TXMLDocument& document, const TParameters& parameters) const {
  QBuffer output;
  output.open(QIODevice::WriteOnly);
  Save(Apply(document, parameters), output, true);
  return QString::fromUtf8(output.data());
}

void TXSLTemplate::TransformToFile(const QString& fileName, const TXMLDocument& document,
                                   const TParameters& parameters) const {
  const std::shared_ptr<void> result = Apply(document, parameters);
  TReplacedFile file(fileName);
  Save(result, file.GetStream());
  file.Commit();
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
    sheet->TransformToFile(htmlFileName, document);
  } catch (const EException& error) {
    errorText = u"Error transforming xml : "_s + error.GetMessage();
    return false;
  }
  return true;
}

}  // namespace Tarvo
