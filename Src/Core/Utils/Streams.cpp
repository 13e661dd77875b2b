#include "Utils/Streams.h"

#include "Utils/Exceptions.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

// A stream gives less than it is asked for when the rest is not there yet.
qsizetype Fill(QIODevice& stream, char* buffer, qsizetype size) {
  qsizetype filled = 0;
  while (filled < size) {
    const qint64 count = stream.read(buffer + filled, size - filled);
    if (count < 0 && !stream.atEnd())
      throw EException(Format(u"Stream read error. %s", stream.errorString()));
    if (count <= 0) break;
    filled += count;
  }
  return filled;
}

}  // namespace

void OpenForReading(QFile& file) {
  if (!file.open(QIODevice::ReadOnly))
    throw EException(Format(u"Cannot open file \"%s\". %s", file.fileName(), file.errorString()));
}

void ReadPieces(QIODevice& stream, qsizetype size, const std::function<void(const QByteArray& piece)>& proc) {
  QByteArray piece;
  do {
    piece.resize(size);
    piece.resize(Fill(stream, piece.data(), size));
    if (!piece.isEmpty()) proc(piece);
  } while (piece.size() == size);
}

QByteArray ReadBytes(QIODevice& stream) {
  QByteArray bytes;
  ReadPieces(stream, 1 << 20, [&](const QByteArray& piece) { bytes += piece; });
  return bytes;
}

QByteArray ReadFile(const QString& path) {
  QFile file(path);
  OpenForReading(file);
  return ReadBytes(file);
}

void WriteBytes(QIODevice& stream, const QByteArray& bytes) {
  if (stream.write(bytes) != bytes.size())
    throw EException(Format(u"Stream write error. %s", stream.errorString()));
}

}  // namespace Tarvo
