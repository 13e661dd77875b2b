#include "Utils/ReplaceFile.h"

#include "Platform/DiskWriter.h"
#include "Utils/Exceptions.h"
#include "Utils/Path.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

[[noreturn]] void Fail(const QSaveFile& file) {
  throw EException(Format(u"Cannot write file \"%s\". %s", file.fileName(), file.errorString()));
}

}  // namespace

TReplacedFile::TReplacedFile(const QString& path) : FFile(ToHostPath(path)) {
  if (!FFile.open(QIODevice::WriteOnly)) Fail(FFile);
}

qint64 TReplacedFile::TFile::writeData(const char* data, qint64 size) {
  const qint64 written = QSaveFile::writeData(data, size);
  FWaiting += written;
  if (FWaiting >= 8 << 20) {
    Platform::StartWritingToDisk(handle());
    FWaiting = 0;
  }
  return written;
}

void TReplacedFile::Commit() {
  if (!FFile.commit()) Fail(FFile);  // also reports a write that failed before
}

void ReplaceFile(const QString& path, const QByteArray& content) {
  TReplacedFile file(path);
  file.GetStream().write(content);
  file.Commit();
}

}  // namespace Tarvo
