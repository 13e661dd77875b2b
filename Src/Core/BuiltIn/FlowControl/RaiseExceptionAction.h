#pragma once

#include "Actions/FlowControlBase.h"

namespace Tarvo {

// Fails with a message of the user's. A Try block around it can catch that.
class TKQRaiseExceptionAction : public TKQFlowControlAction {
 public:
  static void Describe(TClass<TKQRaiseExceptionAction, TKQFlowControlAction>& c);

  bool GetIsErrorFatal() const override { return false; }
  QString GetFormattedDescription() const override;

 protected:
  bool Execute() override;

 private:
  QString FExceptionMessage = u"Exception raised"_s;
};

}  // namespace Tarvo
