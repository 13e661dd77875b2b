// Open files of the system that close by themselves.
#pragma once

#include <utility>

namespace Tarvo::Platform {

class TDescriptor {
 public:
  TDescriptor() = default;
  explicit TDescriptor(int number);  // raises std::system_error for the -1 of a call that has failed
  TDescriptor(TDescriptor&& other) noexcept : FNumber(std::exchange(other.FNumber, -1)) {}
  TDescriptor& operator=(TDescriptor&& other) noexcept {
    std::swap(FNumber, other.FNumber);
    return *this;
  }
  ~TDescriptor() { Close(); }

  int Get() const { return FNumber; }  // -1: closed
  bool IsOpen() const { return FNumber >= 0; }
  void Close();

 private:
  int FNumber = -1;
};

// Programs do not inherit its ends.
struct TPipe {
  TPipe();

  TDescriptor Reader, Writer;
};

// Likewise. Both read what the other one writes.
struct TSocketPair {
  TSocketPair();

  TDescriptor Own, Other;
};

}  // namespace Tarvo::Platform
