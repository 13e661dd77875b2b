// The errors of the YAML and JSON library.
#pragma once

#include "Utils/Exceptions.h"
#include "Utils/Text.h"

namespace Tarvo::Yaml {

// A text is no valid YAML or JSON.
class EYAMLParseException : public EException {
 public:
  EYAMLParseException(const QString& message, qsizetype line, qsizetype column)
      : EException(Format(u"%s at line %d, column %d", message, line, column)),
        FLine(line),
        FColumn(column) {}

  // The same error, with the number of the document of its stream.
  EYAMLParseException(qsizetype document, const EYAMLParseException& error)
      : EException(Format(u"Error in document %d: %s", document, error.GetMessage())),
        FLine(error.FLine),
        FColumn(error.FColumn) {}

  qsizetype GetLine() const { return FLine; }
  qsizetype GetColumn() const { return FColumn; }

 private:
  qsizetype FLine, FColumn;
};

// A path query cannot be read.
class EYAMLPathError : public EException {
 public:
  using EException::EException;
};

}  // namespace Tarvo::Yaml
