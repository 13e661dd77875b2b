#pragma once

#include "Actions/Base.h"

namespace Tarvo {

// Gives a variable its default value back. In a text, references stay as they are.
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
