#pragma once

#include "Actions/Base.h"
#include "Actions/Facets.h"

namespace Tarvo {

// Repeats its children as long as its condition holds, which the engine tests before every turn.
class TWhileAction : public TKQAction, public IKQIteratorAction, public IKQActionNeedsRuntimeReset {
 public:
  static void Describe(TClass<TWhileAction, TKQAction>& c);

  QString GetFormattedDescription() const override;
  QString GetStatusText() const override;

  void ExitLoop() override { FExitCalled = true; }
  bool IsLoopAction() const override { return true; }
  bool IsEndless() const override { return FRounds > 1; }
  void Reset() override {
    FExitCalled = false;
    FRounds = 0;
  }
  void ResetBuildStatus() override;

 protected:
  bool Execute() override;
  void AfterExecute(bool result) override;
  void GetNextActionSource(TKQNextActionSourceState state, TKQNextAction& next) override;

 private:
  bool IsWaiting() const;

  int FIterationCount = 0;  // of all turns of a loop around it
  int FRounds = 0;          // of this one
  bool FExitCalled = false;
};

}  // namespace Tarvo
