#include "Platform/OpenFile.h"

#include <cerrno>

#include <QFile>
#include <QScopeGuard>
#include <fcntl.h>
#include <unistd.h>

namespace Tarvo::Platform {

int OpenToAppend(const QString& path) {
  return open(QFile::encodeName(path), O_WRONLY | O_APPEND | O_NOCTTY | O_CLOEXEC);
}

bool SyncFile(int file) { return fsync(file) == 0 || errno == EINVAL; }  // which says that there is no disk

bool SyncDisk(const QString& folder) {
  const int handle = open(QFile::encodeName(folder), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (handle < 0) return false;
  const auto end = qScopeGuard([handle] { close(handle); });
  return syncfs(handle) == 0;
}

void StartWritingToDisk(int file) { sync_file_range(file, 0, 0, SYNC_FILE_RANGE_WRITE); }

void SetFileOwner(int file, uid_t user, gid_t group) {
  constexpr uid_t sameUser = -1;
  if (fchown(file, user, group) == 0) return;
  [[maybe_unused]] const int isGroupSet = fchown(file, sameUser, group);
}

}  // namespace Tarvo::Platform
