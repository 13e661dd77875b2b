#pragma once

#include "Actions/Base.h"

namespace Tarvo {

// Directs the run, such as Try, Switch or Stop Run. It takes no scripts, and its failure ends the action
// list.
class TKQFlowControlAction : public TKQAction {
 public:
  bool GetCanHaveScripts() const override { return false; }
  bool GetCanIgnoreFailure() const override { return false; }
  bool GetIsErrorFatal() const override { return true; }
  void GetHiddenProperties(TStringList& properties) const override;
};

}  // namespace Tarvo
