// Locks by name that all processes and users of the machine share.
#pragma once

#include <memory>

#include <QString>

namespace Tarvo::Platform {

// A lock that is held as long as the object lives. It also excludes the other objects of its own process, and
// it is free again as soon as its process has ended, in whatever way.
class TMachineLock {
 public:
  // In one of the folders for locks (see Locations.h). None when somebody else holds it, and, then with an
  // error, when there can be no such lock.
  static std::unique_ptr<TMachineLock> TryTake(const QString& name, const QString& folder, QString& error);
  ~TMachineLock();
  TMachineLock(const TMachineLock&) = delete;
  TMachineLock& operator=(const TMachineLock&) = delete;

 private:
  explicit TMachineLock(int file) : FFile(file) {}

  int FFile;
};

}  // namespace Tarvo::Platform
