#include "Utils/Files/FileDate.h"

#include <QFile>
#include <QFileInfo>

#include "Utils/Path.h"

namespace Tarvo {

bool GetFileTimes(const QString& fileName, TDateTime& created, TDateTime& modified, TDateTime& accessed) {
  created = modified = accessed = {};
  const QFileInfo info(ToHostPath(fileName));
  if (!info.exists() || info.isDir()) return false;
  const QDateTime birth = info.birthTime();
  created = TDateTime::FromQt(birth.isValid() ? birth : info.lastModified());
  modified = TDateTime::FromQt(info.lastModified());
  accessed = TDateTime::FromQt(info.lastRead());
  return true;
}

bool GetFileTimes(const QString& fileName, TDateTime& time, TFileTimes kind) {
  TDateTime times[3];
  const bool found = GetFileTimes(fileName, times[0], times[1], times[2]);
  time = times[int(kind)];
  return found;
}

bool SetFileTimes(const QString& fileName, TDateTime created, TDateTime modified, TDateTime accessed) {
  const bool allSet = SetFileTimes(fileName, modified, TFileTimes::ftModified) &&
                      SetFileTimes(fileName, accessed, TFileTimes::ftAccessed);
  return allSet && SetFileTimes(fileName, created, TFileTimes::ftCreated);
}

bool SetFileTimes(const QString& fileName, TDateTime time, TFileTimes kind) {
  if (kind == TFileTimes::ftCreated) return false;
  QFile file(ToHostPath(fileName));
  return file.open(QIODevice::Append | QIODevice::ExistingOnly) &&
         file.setFileTime(time.ToQt(), kind == TFileTimes::ftModified ? QFileDevice::FileModificationTime
                                                                      : QFileDevice::FileAccessTime);
}

}  // namespace Tarvo
