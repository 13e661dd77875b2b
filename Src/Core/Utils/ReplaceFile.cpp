#include "Utils/ReplaceFile.h"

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

void TReplacedFile::Commit() {
  if (!FFile.commit()) Fail(FFile);  // also reports a write that failed before
}

void ReplaceFile(const QString& path, const QByteArray& content) {
  TReplacedFile file(path);
  file.GetStream().write(content);
  file.Commit();
}

}  // namespace Tarvo
