// A value that threads share and that can be reached only under its lock.
#pragma once

#include <mutex>
#include <utility>

namespace Tarvo {

//   TGuarded<std::vector<QString>> Lines;
//   Lines.Lock()->push_back(text);             // locked for this statement
//   auto lines = Lines.Lock();                 // locked for this scope
//   Changed.wait(lines.GetLock(), stop, [&] { return !lines->empty(); });
template <class T, class TMutex = std::mutex>
class TGuarded {
 public:
  template <class V>
  class TAccess {
   public:
    TAccess(TMutex& mutex, V& value) : FLock(mutex), FValue(value) {}
    V* operator->() const { return &FValue; }
    V& operator*() const { return FValue; }
    std::unique_lock<TMutex>& GetLock() { return FLock; }

   private:
    std::unique_lock<TMutex> FLock;
    V& FValue;
  };

  TGuarded() = default;
  explicit TGuarded(T value) : FValue(std::move(value)) {}

  TAccess<T> Lock() { return {FMutex, FValue}; }
  TAccess<const T> Lock() const { return {FMutex, FValue}; }

  // A copy made under the lock.
  T Get() const { return *Lock(); }
  // The old value is destroyed after the lock has been released.
  void Set(T value) { std::swap(*Lock(), value); }

 private:
  mutable TMutex FMutex;
  T FValue{};
};

}  // namespace Tarvo
