// Writes documents as JSON.
#pragma once

#include "Yaml/Writing/Emitter.h"

namespace Tarvo::Yaml {

// On one line, or with a line for each member; never with a line break at the end. Sets become arrays,
// timestamps texts, and numbers that are not finite null.
class TJSONWriterImpl : public TEmitter {
 public:
  explicit TJSONWriterImpl(const TYAMLEmitOptions& options) : TEmitter(options) {}

 protected:
  using TEmitter::Write;
  void Write(const TYAMLValue& root, TYAMLWriter& writer) override;
};

// As it stands between the quotes of a JSON text.
QString EscapeStringForJSON(QStringView value);

}  // namespace Tarvo::Yaml
