#include "Utils/ForHosts/BufferedTextFileBuilder.h"

#include <utility>

#include "Utils/Exceptions.h"
#include "Utils/Host.h"
#include "Utils/Path.h"
#include "Utils/Streams.h"
#include "Utils/Text.h"

namespace Tarvo {

TBufferedTextFileBuilder::TBufferedTextFileBuilder(const QString& fileName, QIODevice::OpenMode mode,
                                                   qsizetype bufferSize, bool deleteOnClose,
                                                   TTextEncoding encoding)
    : FFileName(fileName),
      FDeleteOnClose(deleteOnClose),
      FEncoding(encoding),
      FFileStream(std::make_unique<TBufferedFileStream>(fileName, mode, bufferSize)) {
  if (FFileStream->size() == 0) {
    WriteBytes(*FFileStream, GetByteOrderMark(encoding));
  } else {
    const auto marked = FindByteOrderMark(FFileStream->read(3));
    FFileStream->seek(marked ? GetByteOrderMark(*marked).size() : 0);
  }
  FStart = FFileStream->pos();
}

TBufferedTextFileBuilder::~TBufferedTextFileBuilder() {
  RunInDestructor([this] { Close(); });
  if (!FDeleteOnClose) return;
  RunInDestructor([this] {
    QFile file(ToHostPath(FFileName));
    if (!file.remove())
      throw EException(Format(u"Cannot delete file \"%s\". %s", FFileName, file.errorString()));
  });
}

void TBufferedTextFileBuilder::Append(QStringView text) {
  QString joined = std::exchange(FHalfCharacter, {});
  if (!joined.isEmpty()) text = joined.append(text);
  if (!text.isEmpty() && text.back().isHighSurrogate()) {
    FHalfCharacter = text.back();
    text.chop(1);
  }
  WriteBytes(GetStream(), EncodeText(text, FEncoding));
}

void TBufferedTextFileBuilder::AppendLine(QStringView text) {
  Append(text);
  Append(u"\r\n");
}

qint64 TBufferedTextFileBuilder::GetFileSize() const { return FFileStream ? FFileStream->size() : FFileSize; }

void TBufferedTextFileBuilder::SetPosition(qint64 position) { GetStream().seek(position); }

void TBufferedTextFileBuilder::Flush() {
  if (FFileStream) FFileStream->FlushBuffer();
}

void TBufferedTextFileBuilder::Close() {
  if (!FFileStream) return;
  const std::unique_ptr<TBufferedFileStream> stream = std::move(FFileStream);
  stream->FlushBuffer();
  FFileSize = stream->size();
}

TBufferedFileStream& TBufferedTextFileBuilder::GetStream() const {
  if (!FFileStream) throw EException(u"File is Closed!"_s);
  return *FFileStream;
}

}  // namespace Tarvo
