#include "Utils/FileMutex.h"

#include <map>

#include "Platform/MachineLock.h"
#include "Utils/Exceptions.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

constexpr qsizetype MaxNameLength = 253;

// What this thread has taken. The objects that share a lock keep it; another thread may drop the last of
// them.
thread_local std::map<QString, std::weak_ptr<Platform::TMachineLock>> HeldByThisThread;

// Without separators, since a path can be written with either of them.
QString LockName(const QString& fileName) { return fileName.right(MaxNameLength).remove(u'\\').remove(u'/'); }

std::shared_ptr<Platform::TMachineLock> TakeLock(const QString& fileName, int timeOut) {
  const auto lock = std::make_shared<Platform::TMachineLock>(LockName(fileName));
  QString error;
  if (!lock->Open(error)) throw EException(u"Cannot Create Mutex : "_s + error);
  switch (lock->Wait(std::chrono::milliseconds(timeOut), error)) {
    case Platform::TMachineLock::TWaitResult::TimedOut:
      throw EException(Format(u"Timed out waiting %dms for lock on file %s", timeOut, fileName));
    case Platform::TMachineLock::TWaitResult::Failed:
      throw EException(error);
    case Platform::TMachineLock::TWaitResult::Taken:
      break;
  }
  return lock;
}

}  // namespace

void TFileMutex::Acquire(const QString& fileName) {
  Release();
  std::erase_if(HeldByThisThread, [](const auto& held) { return held.second.expired(); });
  auto& held = HeldByThisThread[LockName(fileName)];
  FLock = held.lock();
  if (!FLock) held = FLock = TakeLock(fileName, FTimeOut);
}

}  // namespace Tarvo
