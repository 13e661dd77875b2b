#include "Utils/ForHosts/BufferedFileStream.h"

#include <cerrno>
#include <cstring>

#include <QFileInfo>

#include "Platform/OpenFile.h"
#include "Utils/Exceptions.h"
#include "Utils/Host.h"
#include "Utils/Path.h"
#include "Utils/Streams.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

qsizetype PageSize(qsizetype wanted) {
  const qsizetype rounded = (wanted + 1023) / 1024 * 1024;
  return rounded > 31744 ? 32768 : rounded;
}

}  // namespace

TBufferedFileStream::TBufferedFileStream(const QString& fileName, OpenMode mode, qsizetype bufferSize)
    : FFile(ToHostPath(fileName)), FBufferSize(bufferSize) {
  const bool isMissing = IsWindowsPath(fileName);
  if (isMissing || !FFile.open(mode | Unbuffered))
    throw EException(Format(u"Cannot open file \"%s\". %s", fileName,
                            isMissing ? qt_error_string(ENOENT) : FFile.errorString()));
  open(mode | Unbuffered);
}

TBufferedFileStream::TBufferedFileStream(int handle, qsizetype bufferSize) : FBufferSize(bufferSize) {
  if (!FFile.open(handle, ReadWrite | Unbuffered))
    throw EException(Format(u"Cannot open file. %s", FFile.errorString()));
  open(ReadWrite | Unbuffered);
}

TBufferedFileStream::~TBufferedFileStream() {
  RunInDestructor([this] { FlushBuffer(); });
}

void TBufferedFileStream::FlushBuffer() {
  if (!WriteBack()) throw EException(Format(u"Stream write error. %s", errorString()));
}

void TBufferedFileStream::SetSize(qint64 size) {
  FlushBuffer();
  FBuffer.clear();
  if (!FFile.resize(size)) throw EException(Format(u"Stream write error. %s", FFile.errorString()));
}

qint64 TBufferedFileStream::size() const {
  return FModified ? std::max(FFile.size(), FBufStartPos + FBuffer.size()) : FFile.size();
}

qint64 TBufferedFileStream::readData(char* data, qint64 maxSize) {
  qint64 done = 0;
  while (done < maxSize) {
    const qint64 position = pos() + done, missing = maxSize - done;
    if (!Covers(position)) {
      if (!WriteBack()) return -1;
      if (missing >= FBufferSize) {
        const qint64 count = ReadFileAt(position, data + done, missing);
        return count < 0 ? -1 : done + count;
      }
      if (!FillAt(position)) return -1;
      if (FBuffer.isEmpty()) break;
    }
    const qint64 count = std::min(missing, FBufStartPos + FBuffer.size() - position);
    std::memcpy(data + done, FBuffer.constData() + (position - FBufStartPos), count);
    done += count;
  }
  return done;
}

qint64 TBufferedFileStream::writeData(const char* data, qint64 size) {
  if (size == 0) return 0;
  const qint64 position = pos();
  const bool isDirect = size >= FBufferSize;
  const bool isNext = Covers(position) || position == FBufStartPos + FBuffer.size();
  if (isDirect || !isNext || position + size > FBufStartPos + FBufferSize) {
    if (!WriteBack()) return -1;
    FBuffer.clear();  // the file may get other bytes there now
    FBufStartPos = position;
  }
  if (isDirect) return WriteFileAt(position, data, size);

  const qsizetype begin = position - FBufStartPos;
  FBuffer.resize(std::max(FBuffer.size(), begin + size));
  std::memcpy(FBuffer.data() + begin, data, size);
  FModified = true;
  return size;
}

bool TBufferedFileStream::Covers(qint64 position) const {
  return position >= FBufStartPos && position < FBufStartPos + FBuffer.size();
}

bool TBufferedFileStream::FillAt(qint64 position) {
  FBufStartPos = position;
  FBuffer.resize(FBufferSize);
  const qint64 count = ReadFileAt(position, FBuffer.data(), FBufferSize);
  FBuffer.resize(std::max<qint64>(count, 0));
  return count >= 0;
}

bool TBufferedFileStream::WriteBack() {
  if (FModified) FModified = WriteFileAt(FBufStartPos, FBuffer.constData(), FBuffer.size()) != FBuffer.size();
  return !FModified;
}

qint64 TBufferedFileStream::ReadFileAt(qint64 position, char* data, qint64 size) {
  const qint64 count = FFile.seek(position) ? FFile.read(data, size) : -1;
  if (count < 0) setErrorString(FFile.errorString());
  return count;
}

qint64 TBufferedFileStream::WriteFileAt(qint64 position, const char* data, qint64 size) {
  const qint64 count = FFile.seek(position) ? WriteAll(FFile, data, size) : -1;
  if (count < size) setErrorString(FFile.errorString());
  return count;
}

TpsBufferedHandleStream::TpsBufferedHandleStream(int handle, qsizetype bufferSize)
    : TBufferedFileStream(handle, PageSize(bufferSize)) {}

TpsBufferedHandleStream::TpsBufferedHandleStream(const QString& fileName, OpenMode mode, qsizetype bufferSize)
    : TBufferedFileStream(fileName, mode, PageSize(bufferSize)) {}

TpsBufferedHandleStream::~TpsBufferedHandleStream() {
  RunInDestructor([this] { Commit(); });
}

bool TpsBufferedHandleStream::seek(qint64 position) {
  return position <= size() && TBufferedFileStream::seek(position);
}

void TpsBufferedHandleStream::SetSize(qint64 size) {
  TBufferedFileStream::SetSize(size);
  if (pos() > size) seek(size);
}

void TpsBufferedHandleStream::Commit() {
  FlushBuffer();
  if (!Platform::SyncFile(GetHandle())) throw EException(u"Stream write error. "_s + qt_error_string());
}

TpsBufferedFileStream::TpsBufferedFileStream(const QString& fileName, qsizetype bufferSize, OpenMode mode)
    : TpsBufferedHandleStream(fileName, mode, bufferSize) {}

QString TpsBufferedFileStream::GetFileName() const { return QFileInfo(FFile).absoluteFilePath(); }

}  // namespace Tarvo
