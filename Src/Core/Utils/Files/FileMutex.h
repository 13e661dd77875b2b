// The lock under which several instances of the engine and its hosts read and write one file.
#pragma once

#include <memory>

#include <QString>

namespace Tarvo {

namespace Platform {
class TMachineLock;
}

//   TFileMutex mutex;
//   mutex.Acquire(fileName);  // held until the end of the scope
//
// It excludes all other processes and threads. The thread that holds it may take it again through another
// object; it is free when all of them have released it, each of them on any thread. Who cannot write beside
// the file needs no lock, and gets none.
class TFileMutex {
 public:
  explicit TFileMutex(int timeOut = 40000) : FTimeOut(timeOut) {}  // in milliseconds

  // Raises EException when the time is over. An object holds one lock: it releases an earlier one first.
  void Acquire(const QString& fileName);
  void Release() { FLock.reset(); }

 private:
  int FTimeOut;
  std::shared_ptr<Platform::TMachineLock> FLock;
};

}  // namespace Tarvo
