#include "Utils/ForHosts/Debug.h"

#include <algorithm>

namespace Tarvo {

quint64 TAccumilativeStopWatch::GetAccumilativeElapsedMilliseconds() const {
  const auto own = std::max(FElapsed - FSelfInduced, TClock::duration::zero());
  return quint64(std::chrono::duration_cast<std::chrono::milliseconds>(own).count());
}

void TAccumilativeStopWatch::Start() { FStarted = TClock::now(); }

void TAccumilativeStopWatch::Stop() {
  FElapsed += TClock::now() - FStarted;
  ++FSectionsCounted;
}

void TAccumilativeStopWatch::Reset() {
  FSectionsCounted = 0;
  FElapsed = {};
}

TAccumilativeStopWatch& TTarvoDebug::GetAccumilativeTimer(const QString&) { return FDummy; }

TTarvoDebug& TRDebug() {
  static TTarvoDebug debug;
  return debug;
}

}  // namespace Tarvo
