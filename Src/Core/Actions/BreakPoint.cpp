#include "Actions/BreakPoint.h"

#include <algorithm>

#include "Actions/Base.h"
#include "Scripting/Interfaces.h"

namespace Tarvo {

bool TActionBreakPoint::Evaluate(const TEngineSource& engineFor) {
  ++FHitCount;
  const bool result =
      Condition.isEmpty() || engineFor(ConditionLang)->EvaluateScript(u"breakpoint"_s, Condition);
  return PassCount == 0 ? result : FHitCount >= PassCount;
}

std::shared_ptr<TActionBreakPoint> TActionBreakPoint::Clone() const {
  auto clone = std::make_shared<TActionBreakPoint>(*this);
  clone->ActionID.clear();
  return clone;
}

std::shared_ptr<TActionBreakPoint> FindBreakPoint(const TActionBreakPointList& list,
                                                  const TKQAction& action) {
  const auto found = std::ranges::find(list, action.GetObjectID(), &TActionBreakPoint::ActionID);
  return found == list.end() ? nullptr : *found;
}

}  // namespace Tarvo
