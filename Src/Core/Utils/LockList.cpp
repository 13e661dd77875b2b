/*
 * Keeps an entry for each name that is held or waited for, all behind the one lock of FLocks,
 * which a waiting thread gives up while it sleeps.
 */
#include "Utils/LockList.h"

namespace Tarvo {

bool TKQLockList::Lock(const QString& name, const std::stop_token& stop) {
  auto locks = FLocks.Lock();
  TLock& lock = locks->try_emplace(name).first->second;
  if (lock.Holder != std::this_thread::get_id()) {
    ++lock.Waiting;
    const bool isFree = lock.Freed.wait(locks.GetLock(), stop, [&lock] { return lock.Depth == 0; });
    --lock.Waiting;
    if (!isFree) return false;
    lock.Holder = std::this_thread::get_id();
  }
  ++lock.Depth;
  return true;
}

void TKQLockList::Unlock(const QString& name) {
  auto locks = FLocks.Lock();
  const auto found = locks->find(name);
  if (found == locks->end()) return;
  TLock& lock = found->second;
  if (lock.Holder != std::this_thread::get_id() || --lock.Depth > 0) return;
  lock.Holder = {};
  // Waiting threads still use the entry, so it may go only when there are none.
  if (lock.Waiting > 0)
    lock.Freed.notify_one();
  else
    locks->erase(found);
}

TKQLockList& LockList() {
  static TKQLockList list;
  return list;
}

}  // namespace Tarvo
