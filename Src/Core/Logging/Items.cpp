#include "Logging/Items.h"

namespace Tarvo {

namespace {

constexpr qint64 Hour = 3600 * 1000;

// When summer time ends, the clock shows one hour twice.
qint64 ToUtc(TDateTime moment, bool isSecondTime) {
  const QDateTime local = moment.ToQt();
  const qint64 found = local.toMSecsSinceEpoch(), other = found + (isSecondTime ? Hour : -Hour);
  const QDateTime otherLocal = QDateTime::fromMSecsSinceEpoch(other);
  const bool isShownTwice = otherLocal.date() == local.date() && otherLocal.time() == local.time();
  return isShownTwice ? other : found;
}

}  // namespace

TDateTime GetElapsedTime(TDateTime start, TDateTime end) {
  const qint64 begin = ToUtc(start, false);
  qint64 elapsed = ToUtc(end, false) - begin;
  if (elapsed < 0) elapsed = ToUtc(end, true) - begin;
  return {double(std::max<qint64>(elapsed, 0)) / double(24 * Hour)};
}

}  // namespace Tarvo
