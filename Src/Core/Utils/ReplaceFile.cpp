#include "Utils/ReplaceFile.h"

#include <QFileInfo>
#include <QSaveFile>

#include "Platform/OpenFile.h"
#include "Utils/Exceptions.h"
#include "Utils/Path.h"
#include "Utils/Streams.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

constexpr qsizetype BufferSize = 1 << 16;
constexpr qint64 PieceForDisk = 8 << 20;

[[noreturn]] void Fail(const QString& path, const QString& reason) {
  throw EException(Format(u"Cannot write file \"%s\". %s", path, reason));
}

// Beside the file at the end of all links.
std::unique_ptr<QFileDevice> OpenReplacement(const QFileInfo& old) {
  auto file = std::make_unique<QSaveFile>(old.exists() ? old.canonicalFilePath() : old.filePath());
  if (!file->open(QIODevice::WriteOnly | QIODevice::Unbuffered)) Fail(old.filePath(), file->errorString());
  if (old.exists()) Platform::SetFileOwner(file->handle(), old.ownerId(), old.groupId());
  return file;
}

std::unique_ptr<QFileDevice> OpenInPlace(const QFileInfo& device) {
  const int handle = Platform::OpenToAppend(device.filePath());
  if (handle < 0) Fail(device.filePath(), qt_error_string());
  auto file = std::make_unique<QFile>();
  file->open(handle, QIODevice::WriteOnly | QIODevice::Unbuffered, QFileDevice::AutoCloseHandle);
  return file;
}

// Where the system keeps names for what is open already, such as /dev/stdout.
bool IsInProc(const QString& path) {
  return QFileInfo(QFileInfo(path).path()).canonicalFilePath().startsWith(u"/proc/");
}

bool HasContentToReplace(const QFileInfo& file) {
  if (file.exists() && !file.isFile() && !file.isDir()) return false;
  return !IsInProc(file.filePath()) && !IsInProc(file.symLinkTarget());
}

}  // namespace

// Has a buffer of its own: that of Qt hides why the disk took only a part of it.
class TReplacedFile::TStream : public QIODevice {
 public:
  explicit TStream(const QString& path) : FPath(path) {
    if (IsWindowsPath(path)) Fail(path, u"This system has no such path."_s);
    const QFileInfo old(path);
    FFile = HasContentToReplace(old) ? OpenReplacement(old) : OpenInPlace(old);
    open(WriteOnly | Unbuffered);
  }

  bool isSequential() const override { return true; }

  void Commit() {
    auto* replacement = qobject_cast<QSaveFile*>(FFile.get());
    if (!Flush()) Fail(FPath, FFile->errorString());
    if (replacement && !Platform::SyncFile(replacement->handle())) Fail(FPath, qt_error_string());
    if (replacement && !replacement->commit()) Fail(FPath, replacement->errorString());
  }

 protected:
  qint64 readData(char*, qint64) override { return -1; }
  qint64 writeData(const char* data, qint64 size) override {
    if (FBuffer.size() + size > BufferSize && !Flush()) return -1;
    if (size > BufferSize) return Write(data, size) ? size : -1;
    FBuffer.append(data, size);
    return size;
  }

 private:
  bool Flush() {
    const bool isWritten = Write(FBuffer.data(), FBuffer.size());
    FBuffer.resize(0);
    return isWritten;
  }

  // After an error, nothing more is written.
  bool Write(const char* data, qint64 size) {
    if (FHasFailed) return false;
    FHasFailed = WriteAll(*FFile, data, size) != size;
    if (FHasFailed) setErrorString(FPath + u": "_s + FFile->errorString());
    // Large content goes to the disk while it is being written, so that Commit need not wait for all of it.
    FWaiting += size;
    if (FWaiting >= PieceForDisk) {
      Platform::StartWritingToDisk(FFile->handle());
      FWaiting = 0;
    }
    return !FHasFailed;
  }

  const QString FPath;
  std::unique_ptr<QFileDevice> FFile;
  QByteArray FBuffer;
  qint64 FWaiting = 0;  // bytes
  bool FHasFailed = false;
};

TReplacedFile::TReplacedFile(const QString& path) : FStream(std::make_unique<TStream>(ToHostPath(path))) {}
TReplacedFile::~TReplacedFile() = default;

QIODevice& TReplacedFile::GetStream() { return *FStream; }
void TReplacedFile::Commit() { FStream->Commit(); }

bool CanReplaceFile(const QString& path) {
  const QFileInfo file(QFileInfo(ToHostPath(path)).canonicalFilePath());
  return !IsWindowsPath(path) && file.isWritable() &&
         (!HasContentToReplace(file) || QFileInfo(file.path()).isWritable());
}

void ReplaceFile(const QString& path, const QByteArray& content) {
  TReplacedFile file(path);
  file.GetStream().write(content);
  file.Commit();
}

void ReplaceFile(const QString& path, QIODevice& content) {
  TReplacedFile file(path);
  ReadPieces(content, 1 << 20, [&](const QByteArray& piece) { WriteBytes(file.GetStream(), piece); });
  file.Commit();
}

}  // namespace Tarvo
