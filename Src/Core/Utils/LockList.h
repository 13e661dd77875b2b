// Locks that the threads of this process take by name.
#pragma once

#include <condition_variable>
#include <stop_token>
#include <thread>

#include <QString>

#include "Utils/Guarded.h"
#include "Utils/NameMap.h"

namespace Tarvo {

// Two actions with the same lock ID never run at the same time. Letter case does not matter. A thread may
// take a lock that it holds again; each Lock needs its own Unlock.
class TKQLockList {
 public:
  // Waits while another thread holds the lock. False, and nothing taken, when stop is requested meanwhile.
  bool Lock(const QString& name, const std::stop_token& stop = {});
  void Unlock(const QString& name);  // nothing when this thread does not hold it

 private:
  struct TLock {
    std::thread::id Holder;
    int Depth = 0;
    int Waiting = 0;
    std::condition_variable_any Freed;
  };

  TGuarded<TNameMap<TLock>> FLocks;
};

TKQLockList& LockList();

}  // namespace Tarvo
