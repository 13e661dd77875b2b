#pragma once

#include "Actions/Base.h"

namespace Tarvo {

// Waits, and shows how far it is. It can be stopped and terminated at any time.
class TKQDelayAction : public TKQAction {
 public:
  static void Describe(TClass<TKQDelayAction, TKQAction>& c);
  TKQDelayAction() { SetCanTerminate(true); }

  QString GetFormattedDescription() const override;
  void StopSignalled() override;

 protected:
  bool Execute() override;

 private:
  quint32 FDelay = 1000;  // in milliseconds
};

}  // namespace Tarvo
