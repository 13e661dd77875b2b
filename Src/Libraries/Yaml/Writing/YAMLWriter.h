// Writes documents as YAML.
#pragma once

#include "Yaml/Writing/Emitter.h"

namespace Tarvo::Yaml {

// What it writes with default options, this library and every other reader of YAML reads back the same.
class TYAMLWriterImpl : public TEmitter {
 public:
  explicit TYAMLWriterImpl(const TYAMLEmitOptions& options) : TEmitter(options) {}

 protected:
  void Write(const TYAMLValue& root, TYAMLWriter& writer) override;
  void Write(const TYAMLDocument& document, TYAMLWriter& writer) override;
};

}  // namespace Tarvo::Yaml
