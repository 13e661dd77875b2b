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
  using TParameters = std::map<QString, QString>;  // texts by name

  explicit TXSLTemplate(const TXMLDocument& styleSheet);

  // The output as a text. The document belongs to this thread meanwhile.
  QString Transform(const TXMLDocument& document, const TParameters& parameters = {}) const;
  // Writes the output into a file, in the encoding that the style sheet names, without having all of it in
  // memory. What stood there stays when it fails.
  void TransformToFile(const QString& fileName, const TXMLDocument& document,
                       const TParameters& parameters = {}) const;

 private:
  // The result is a tree of the library.
  std::shared_ptr<void> Apply(const TXMLDocument& document, const TParameters& parameters) const;
  void Save(const std::shared_ptr<void>& result, QIODevice& output, bool asUtf8 = false) const;

  std::shared_ptr<void> FStyleSheet;
};

// Writes the document, transformed by the style sheet of a file, into another file.
bool TransformXMLtoHTML(const QString& htmlFileName, const QString& xslFileName, const TXMLDocument& document,
                        QString& errorText);

}  // namespace Tarvo
