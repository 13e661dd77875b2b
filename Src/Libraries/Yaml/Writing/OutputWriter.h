// Where the emitters write their text.
#pragma once

#include <QIODevice>
#include <QString>

#include "Utils/Encodings.h"

namespace Tarvo::Yaml {

class TYAMLWriter {
 public:
  virtual ~TYAMLWriter() = default;
  virtual void Write(QStringView text) = 0;
  virtual void Flush() {}
  void WriteLine(QStringView text);  // ended by CR LF
};

class TYAMLStringWriter : public TYAMLWriter {
 public:
  void Write(QStringView text) override { FText += text; }
  const QString& ToString() const { return FText; }

 private:
  QString FText;
};

// Collects the text in a buffer; Flush writes the rest of it.
class TYAMLStreamWriter : public TYAMLWriter {
 public:
  // The byte-order mark is written only at the beginning of the stream.
  explicit TYAMLStreamWriter(QIODevice& stream, TTextEncoding encoding = TTextEncoding::Utf8,
                             bool writeBOM = false);

  void Write(QStringView text) override;
  void Flush() override;

 private:
  QIODevice& FStream;
  const TTextEncoding FEncoding;
  QString FBuffer;
};

}  // namespace Tarvo::Yaml
