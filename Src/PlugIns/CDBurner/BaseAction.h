#pragma once

#include "Actions/Base.h"

namespace Tarvo {

// What all actions for discs and their images have in common. Two of them never run at the same time.
class TKQCDBurnerBaseAction : public TKQAction {
 public:
  static void Describe(TClass<TKQCDBurnerBaseAction, TKQAction>&) {}
  TKQCDBurnerBaseAction() { SetCanTerminate(true); }
  void TerminateAction() override;

 protected:
  QString GetObjectLockID() const override { return u"VaverERAzidod"_s; }

  // A stop lets nothing further begin. What is being written gets finished, unless the action is terminated.
  bool IsEnded() const { return IsStopSignalled() || IsTerminated(); }
};

}  // namespace Tarvo
