#pragma once

#include "BuiltIn/FlowControl/Decision.h"

namespace Tarvo {

// Runs its children when there is a variable of that name, or when there is none.
class TKQIfVariableDefined : public TDecision<TKQAction> {
 public:
  static void Describe(TClass<TKQIfVariableDefined, TKQAction>& c);

  TKQActionType GetActionType() const override { return TKQActionType::atIfThenAction; }
  QString GetFormattedDescription() const override;

 protected:
  bool Execute() override;

 private:
  QString FKQVariable;
  bool FFailIfNotDefined = false, FInvert = false;
};

}  // namespace Tarvo
