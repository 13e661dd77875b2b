// What the writers of YAML and JSON have in common.
#pragma once

#include "Utils/ReplaceFile.h"
#include "Yaml/Document.h"
#include "Yaml/Writing/OutputWriter.h"

namespace Tarvo::Yaml {

// A source is a document or a single value.
class TEmitter {
 public:
  virtual ~TEmitter() = default;

  QString WriteToString(const auto& source) {
    TYAMLStringWriter writer;
    Write(source, writer);
    return writer.ToString();
  }

  void WriteToStream(const auto& source, QIODevice& stream) {
    TYAMLStreamWriter writer(stream, FOptions.GetEncoding(), FOptions.GetWriteBOM());
    Write(source, writer);
    writer.Flush();
  }

  void WriteToFile(const auto& source, const QString& fileName) {
    TReplacedFile file(fileName);
    WriteToStream(source, file.GetStream());
    file.Commit();
  }

 protected:
  explicit TEmitter(const TYAMLEmitOptions& options) : FOptions(options) {}

  virtual void Write(const TYAMLValue& root, TYAMLWriter& writer) = 0;
  virtual void Write(const TYAMLDocument& document, TYAMLWriter& writer) {
    Write(*document.GetRoot(), writer);
  }

  const TYAMLEmitOptions FOptions;
};

// Counts how deep a writer is, and what it writes again because of aliases, so that a small document cannot
// make it write without end.
class TWriteLimits {
 public:
  // One value, for as long as it is written. Raises EException beyond the limits.
  class TStep {
   public:
    TStep(TWriteLimits& limits, const TYAMLValue& parent, const TYAMLValue& value);
    ~TStep();

   private:
    TWriteLimits& FLimits;
    const bool FIsAliased;
  };

 private:
  int FDepth = 1;  // the root
  int FAliasDepth = 0;
  int FAliasedValues = 0;
};

}  // namespace Tarvo::Yaml
