#include "Utils/Streams.h"

#include <cerrno>

#include "Platform/OpenFile.h"
#include "Utils/Exceptions.h"
#include "Utils/Path.h"
#include "Utils/Text.h"

namespace Tarvo {

std::unique_ptr<QFile> OpenForReading(const QString& path) {
  const QString name = ToHostPath(path);
  auto file = std::make_unique<QFile>();
  const QString error = IsWindowsPath(path) ? qt_error_string(ENOENT) : Platform::OpenToRead(name, *file);
  if (!error.isEmpty()) throw EException(Format(u"Cannot open file \"%s\". %s", name, error));
  return file;
}

QByteArray ReadPiece(QIODevice& stream, qsizetype size) {
  QByteArray piece(size, Qt::Uninitialized);
  qsizetype filled = 0;
  while (filled < size) {  // a stream gives less than it is asked for when the rest is not there yet
    const qint64 count = stream.read(piece.data() + filled, size - filled);
    if (count < 0 && !stream.atEnd())
      throw EException(Format(u"Stream read error. %s", stream.errorString()));
    if (count <= 0) break;
    filled += count;
  }
  piece.truncate(filled);
  return piece;
}

void ReadPieces(QIODevice& stream, qsizetype size, const std::function<void(const QByteArray& piece)>& proc) {
  QByteArray piece;
  do {
    piece = ReadPiece(stream, size);
    if (!piece.isEmpty()) proc(piece);
  } while (piece.size() == size);
}

QByteArray ReadBytes(QIODevice& stream) {
  QByteArray bytes;
  ReadPieces(stream, 1 << 20, [&](const QByteArray& piece) { bytes += piece; });
  return bytes;
}

QByteArray ReadFile(const QString& path) { return ReadBytes(*OpenForReading(path)); }

qint64 WriteAll(QIODevice& stream, const char* data, qint64 size) {
  qint64 written = 0;
  while (written < size) {
    const qint64 count = stream.write(data + written, size - written);
    if (count <= 0) break;
    written += count;
  }
  return written;
}

void WriteBytes(QIODevice& stream, const QByteArray& bytes) {
  if (WriteAll(stream, bytes.data(), bytes.size()) != bytes.size())
    throw EException(Format(u"Stream write error. %s", stream.errorString()));
}

}  // namespace Tarvo
