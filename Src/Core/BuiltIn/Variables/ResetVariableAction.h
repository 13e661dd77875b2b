#pragma once

#include "Actions/Base.h"

namespace Tarvo {

// Gives a variable its default value back, as it stands.
class TKQResetVariableAction : public TKQAction {
 public:
  static void Describe(TClass<TKQResetVariableAction, TKQAction>& c);

  QString GetFormattedDescription() const override;

 protected:
  bool Execute() override;

 private:
  QString FKQVariable;
};

}  // namespace Tarvo
