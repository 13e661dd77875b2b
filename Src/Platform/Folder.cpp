#include "Platform/Folder.h"

#include <QFile>
#include <dirent.h>
#include <errno.h>
#include <fcntl.h>
#include <string.h>
#include <sys/stat.h>

namespace Tarvo::Platform {

struct TFolderReader::TStream {
  explicit TStream(const QString& path) : Folder(opendir(QFile::encodeName(path).constData())) {}
  ~TStream() {
    if (Folder) closedir(Folder);
  }

  DIR* const Folder;
  const int Error = Folder ? 0 : errno;
  const dirent* Entry = nullptr;
};

TFolderReader::TFolderReader(const QString& path) : FStream(std::make_unique<TStream>(path)) {}
TFolderReader::~TFolderReader() = default;

TFolderReader::TIdentity TFolderReader::GetIdentity() const {
  struct stat found {};
  if (!FStream->Folder || fstat(dirfd(FStream->Folder), &found) != 0) return {};
  return {found.st_dev, found.st_ino};
}

QString TFolderReader::GetError() const {
  const int error = FStream->Error;
  return error == 0 || error == ENOENT || error == ENOTDIR ? QString() : qt_error_string(error);
}

bool TFolderReader::Next() {
  FStatus.reset();
  if (!FStream->Folder) return false;
  do {
    FStream->Entry = readdir(FStream->Folder);
  } while (FStream->Entry &&
           (strcmp(FStream->Entry->d_name, ".") == 0 || strcmp(FStream->Entry->d_name, "..") == 0));
  return FStream->Entry != nullptr;
}

QString TFolderReader::GetName() const { return QFile::decodeName(FStream->Entry->d_name); }

bool TFolderReader::IsFolder() const {
  const auto type = FStream->Entry->d_type;
  return type == DT_LNK || type == DT_UNKNOWN ? GetStatus().IsFolder : type == DT_DIR;
}

const TFileStatus& TFolderReader::GetStatus() const {
  if (FStatus) return *FStatus;
  TFileStatus& status = FStatus.emplace();
  const int folder = dirfd(FStream->Folder);
  const char* name = FStream->Entry->d_name;
  const unsigned wanted = STATX_BASIC_STATS | STATX_BTIME;
  struct statx found {};
  if (statx(folder, name, 0, wanted, &found) != 0 &&
      statx(folder, name, AT_SYMLINK_NOFOLLOW, wanted, &found) != 0)
    return status;
  status.Exists = true;
  status.IsFolder = S_ISDIR(found.stx_mode);
  status.IsRegular = S_ISREG(found.stx_mode);
  status.IsReadOnly = (found.stx_mode & S_IWUSR) == 0;
  if (status.IsRegular) status.Size = qint64(found.stx_size);
  status.Modified = found.stx_mtime.tv_sec;
  status.Accessed = found.stx_atime.tv_sec;
  status.Created = found.stx_mask & STATX_BTIME ? found.stx_btime.tv_sec : status.Modified;
  return status;
}

}  // namespace Tarvo::Platform
