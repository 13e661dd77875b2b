#include "Platform/MachineLock.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <thread>

#include <QCryptographicHash>
#include <QFile>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include "Platform/Locations.h"

namespace Tarvo::Platform {

namespace {

// The system can wait for a lock without a limit or not at all, so a wait with a limit asks again and again.
constexpr std::chrono::milliseconds PollInterval(5);

// A name can hold any character and be longer than a file name may be.
QByteArray LockFilePath(const QString& name) {
  const QByteArray digest = QCryptographicHash::hash(name.toUtf8(), QCryptographicHash::Sha256).toHex();
  return QFile::encodeName(LockFolder()) + '/' + digest;
}

// The file gets its name last: under it, all users must be able to open it from the first moment on, whatever
// mode our umask gives to new files. Answers -1 also when another process was faster.
int MakeLockFile(const QByteArray& path) {
  QByteArray unfinished = path + ".XXXXXX";
  const int file = mkostemp(unfinished.data(), O_CLOEXEC);
  if (file < 0) return -1;
  const bool made = fchmod(file, 0666) == 0 && link(unfinished, path) == 0;
  const int error = errno;
  unlink(unfinished);
  if (made) return file;
  close(file);
  errno = error;
  return -1;
}

// Never with O_CREAT: in a folder like /tmp the system refuses that for the file of another user, even to
// root.
int OpenLockFile(const QByteArray& path) {
  for (;;) {
    int file = open(path, O_RDWR | O_CLOEXEC);
    if (file >= 0 || errno != ENOENT) return file;
    file = MakeLockFile(path);
    if (file >= 0 || errno != EEXIST) return file;
  }
}

}  // namespace

TMachineLock::TMachineLock(const QString& name) : FPath(LockFilePath(name)) {}

TMachineLock::~TMachineLock() { Close(); }

bool TMachineLock::Open(QString& error) {
  Close();
  FFile = OpenLockFile(FPath);
  if (FFile < 0) error = qt_error_string(errno);
  return FFile >= 0;
}

void TMachineLock::Close() {
  if (FFile < 0) return;
  flock(FFile, LOCK_UN);  // a program that is just being started may still have a copy of the descriptor
  close(FFile);
  FFile = -1;
}

// Who cleans the folder up leaves the waiting processes with a file that nobody else finds any more.
bool TMachineLock::IsFileGone() const {
  struct stat file {};
  return fstat(FFile, &file) == 0 && file.st_nlink == 0;
}

TMachineLock::TWaitResult TMachineLock::Wait(std::chrono::milliseconds timeOut, QString& error) {
  using TClock = std::chrono::steady_clock;
  const TClock::time_point end = TClock::now() + timeOut;
  for (;;) {
    if (flock(FFile, LOCK_EX | LOCK_NB) == 0) {
      if (!IsFileGone()) return TWaitResult::Taken;
      if (!Open(error)) return TWaitResult::Failed;
      continue;
    }
    if (errno != EWOULDBLOCK && errno != EINTR) {
      error = qt_error_string(errno);
      return TWaitResult::Failed;
    }
    const TClock::duration left = end - TClock::now();
    if (left <= TClock::duration::zero()) return TWaitResult::TimedOut;
    std::this_thread::sleep_for(std::min<TClock::duration>(left, PollInterval));
  }
}

}  // namespace Tarvo::Platform
