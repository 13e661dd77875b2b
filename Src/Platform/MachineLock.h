// Locks by name that all processes and users of the machine share.
#pragma once

#include <chrono>

#include <QByteArray>
#include <QString>

namespace Tarvo::Platform {

// One claim to a lock. It also excludes the other objects of its own process, and it is free again as soon as
// its process has ended, in whatever way.
class TMachineLock {
 public:
  enum class TWaitResult { Taken, TimedOut, Failed };

  explicit TMachineLock(const QString& name);
  ~TMachineLock();
  TMachineLock(const TMachineLock&) = delete;
  TMachineLock& operator=(const TMachineLock&) = delete;

  bool Open(QString& error);
  TWaitResult Wait(std::chrono::milliseconds timeOut, QString& error);

 private:
  void Close();
  bool IsFileGone() const;

  QByteArray FPath;
  int FFile = -1;
};

}  // namespace Tarvo::Platform
