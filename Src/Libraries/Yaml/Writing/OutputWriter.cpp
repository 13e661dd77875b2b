#include "Yaml/Writing/OutputWriter.h"

#include <utility>

#include "Utils/Streams.h"

namespace Tarvo::Yaml {

namespace {

constexpr qsizetype BufferSize = 8192;

}  // namespace

void TYAMLWriter::WriteLine(QStringView text) {
  Write(text);
  Write(u"\r\n");
}

TYAMLStreamWriter::TYAMLStreamWriter(QIODevice& stream, TTextEncoding encoding, bool writeBOM)
    : FStream(stream), FEncoding(encoding) {
  if (writeBOM && stream.pos() == 0) WriteBytes(stream, GetByteOrderMark(encoding));
}

void TYAMLStreamWriter::Write(QStringView text) {
  FBuffer += text;
  if (FBuffer.size() >= BufferSize) Flush();
}

void TYAMLStreamWriter::Flush() { WriteBytes(FStream, EncodeText(std::exchange(FBuffer, {}), FEncoding)); }

}  // namespace Tarvo::Yaml
