#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <QString>

namespace Tarvo {

class IKQActionScriptEngine;
class TKQAction;

// Halts a run before an action, when its condition holds or the action is reached often enough.
class TActionBreakPoint {
 public:
  QString ActionID;  // the object ID of the action
  bool Enabled = true;
  QString Condition;  // a script; empty: none
  QString ConditionLang = QStringLiteral("JavaScript");
  quint32 PassCount = 0;  // 0: none; else it decides, whatever the condition says

  // Whether the run is to halt. Each call counts as a pass. An error of the condition is raised.
  using TEngineSource = std::function<std::shared_ptr<IKQActionScriptEngine>(const QString& language)>;
  bool Evaluate(const TEngineSource& engineFor);
  void Reset() { FHitCount = 0; }

  std::shared_ptr<TActionBreakPoint> Clone() const;  // belongs to no action

 private:
  quint32 FHitCount = 0;
};

using TActionBreakPointList = std::vector<std::shared_ptr<TActionBreakPoint>>;

// The first one of the action, or none.
std::shared_ptr<TActionBreakPoint> FindBreakPoint(const TActionBreakPointList& list, const TKQAction& action);

}  // namespace Tarvo
