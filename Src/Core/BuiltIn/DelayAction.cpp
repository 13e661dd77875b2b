#include "BuiltIn/DelayAction.h"

#include <algorithm>
#include <cmath>

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQDelayAction::Describe(TClass<TKQDelayAction, TKQAction>& c) {
  c.StoredAs("action.delay").Title("Delay").Help("Waits for some time.").HelpPage("Delay.html", 2930);
  c.Property("Delay", &TKQDelayAction::FDelay).Help("The period in ms to wait");
}

QString TKQDelayAction::GetFormattedDescription() const {
  const auto describe = [](quint32 count, const QString& unit) {
    return u"Delay "_s + QString::number(count) + unit;
  };
  constexpr struct {
    quint32 Milliseconds;
    QStringView Name;
  } units[] = {{3600000, u" hour"}, {60000, u" minute"}, {1000, u" second"}};
  for (const auto& unit : units) {
    if (FDelay == 0 || FDelay % unit.Milliseconds != 0) continue;
    const quint32 count = FDelay / unit.Milliseconds;
    return describe(count, unit.Name.toString() + (count == 1 ? QString() : u"s"_s));
  }
  return describe(FDelay, u"ms"_s);
}

void TKQDelayAction::StopSignalled() {
  TerminateAction();
  TKQAction::StopSignalled();
}

bool TKQDelayAction::Execute() {
  LogInfo(GetFormattedDescription());
  SendProgress(u"Delaying..."_s, 0);
  const quint32 slice = std::max(100u, FDelay / 100);
  for (quint32 elapsed = 0; elapsed < FDelay;) {
    const quint32 time = std::min(slice, FDelay - elapsed);
    if (!Wait(std::chrono::milliseconds(time))) {
      LogError(IsTerminated() ? u"Action Terminated by user"_s : u"Action stopped by user"_s);
      return false;
    }
    elapsed += time;
    SendProgress(u"Delaying..."_s, int(std::lround(100.0 * elapsed / FDelay)));
  }
  LogSuccess(u"Delay expired, continuing run"_s);
  return true;
}

}  // namespace Tarvo
