#pragma once

#include <csignal>

#include <sys/resource.h>

namespace Tarvo {

// A limit for the size of files, which acts as a full disk does: a part of a piece is taken, then nothing. It
// holds for the whole process, as long as this exists.
class TFullDisk {
 public:
  explicit TFullDisk(rlim_t largestFile) {
    getrlimit(RLIMIT_FSIZE, &FLimitBefore);
    const rlimit limit{largestFile, FLimitBefore.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  ~TFullDisk() {
    setrlimit(RLIMIT_FSIZE, &FLimitBefore);
    std::signal(SIGXFSZ, FSignalBefore);
  }
  TFullDisk(const TFullDisk&) = delete;
  TFullDisk& operator=(const TFullDisk&) = delete;

 private:
  void (*const FSignalBefore)(int) = std::signal(SIGXFSZ, SIG_IGN);
  rlimit FLimitBefore{};
};

}  // namespace Tarvo
