// Style sheets that turn XML documents into other texts, most often into HTML.
#pragma once

#include <map>
#include <memory>

#include "Utils/XML/XML.h"

namespace Tarvo {

// A style sheet, ready for any number of documents and threads. It may read files of this machine, but writes
// none and uses no network. Raises EException for a faulty style sheet and for a transformation that fails.
class TXSLTemplate {
 public:
  explicit TXSLTemplate(const TXMLDocument& styleSheet);

  // The output, in the encoding that the style sheet names. Parameters are texts by name. The document
  // belongs to this thread meanwhile.
  QByteArray Transform(const TXMLDocument& document, const std::map<QString, QString>& parameters = {}) const;

 private:
  std::shared_ptr<void> FStyleSheet;
};

// Writes the document, transformed by the style sheet of a file, into another file.
bool TransformXMLtoHTML(const QString& htmlFileName, const QString& xslFileName, const TXMLDocument& document,
                        QString& errorText);

}  // namespace Tarvo
