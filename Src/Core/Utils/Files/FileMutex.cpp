#include "Utils/Files/FileMutex.h"

#include <chrono>
#include <map>
#include <thread>

#include "Platform/Locations.h"
#include "Platform/MachineLock.h"
#include "Utils/Exceptions.h"
#include "Utils/MainThread.h"
#include "Utils/Path.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

using TLock = std::shared_ptr<Platform::TMachineLock>;

constexpr qsizetype MaxNameLength = 253;

// The system can wait for a lock without a limit or not at all, so a wait with a limit asks again and again.
constexpr std::chrono::milliseconds PollInterval(5);

// What this thread has taken. The objects that share a lock keep it; another thread may drop the last of
// them.
thread_local std::map<QString, std::weak_ptr<Platform::TMachineLock>> HeldByThisThread;

// Without separators, since a path can be written with either of them.
QString LockName(const QString& fileName) { return fileName.right(MaxNameLength).remove(u'\\').remove(u'/'); }

TLock TryTake(const QString& name, const QString& folder) {
  std::erase_if(HeldByThisThread, [](const auto& held) { return held.second.expired(); });
  const auto held = HeldByThisThread.find(name);
  TLock lock = held == HeldByThisThread.end() ? nullptr : held->second.lock();
  if (lock) return lock;
  QString error;
  lock = Platform::TMachineLock::TryTake(name, folder, error);
  if (!error.isEmpty()) throw EException(u"Cannot Create Mutex : "_s + error);
  if (lock) HeldByThisThread[name] = lock;
  return lock;
}

}  // namespace

void TFileMutex::Acquire(const QString& fileName) {
  using TClock = std::chrono::steady_clock;
  Release();
  const QString name = LockName(fileName);
  const TClock::time_point end = TClock::now() + std::chrono::milliseconds(FTimeOut);
  const QString folder = Platform::LockFolder(ToHostPath(fileName));
  if (folder.isEmpty()) return;
  while (!(FLock = TryTake(name, folder))) {
    if (TClock::now() >= end)
      throw EException(Format(u"Timed out waiting %dms for lock on file %s", FTimeOut, fileName));
    if (TMainThread::IsCurrent()) TMainThread::Pump();
    std::this_thread::sleep_for(PollInterval);
  }
}

}  // namespace Tarvo
