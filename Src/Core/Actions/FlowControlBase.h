#pragma once

#include "Actions/Base.h"

namespace Tarvo {

// Directs the run, such as Try, Switch or Stop Run. It takes no scripts, and its failure ends the action
// list.
class TKQFlowControlAction : public TKQAction {
 public:
  static void Describe(TClass<TKQFlowControlAction, TKQAction>& c);

  bool GetCanHaveScripts() const override { return false; }
  bool GetCanIgnoreFailure() const override { return false; }
  bool GetIsErrorFatal() const override { return true; }
};

// The next sibling that counts in blocks such as Try, Catch, End: one that is enabled and no comment.
std::shared_ptr<TKQAction> GetNextBlockSibling(const TKQAction& action);
std::shared_ptr<TKQAction> GetPrevBlockSibling(const TKQAction& action);

}  // namespace Tarvo
