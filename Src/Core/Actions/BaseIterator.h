#pragma once

#include "Actions/Facets.h"
#include "Actions/LoopState.h"

namespace Tarvo {

// A loop over values, each of which goes into a variable while the children run.
//
// The engine runs the loop, then its children, then the loop again, until NoMoreIterations. A subclass gives
// the values: it overrides GetCurrentValue, and sets the number of iterations before the first one or
// overrides NoMoreIterations. Every hook may raise an EFailAction, whose message is then all that the
// log says.
class TKQBaseIterator : public TKQAction,
                        public IKQActionNeedsRuntimeReset,
                        public IKQIteratorAction,
                        protected ILoopSteps {
 public:
  static void Describe(TClass<TKQBaseIterator, TKQAction>& c);

  TKQActionType GetActionType() const override { return TKQActionType::atIteratorAction; }
  const QString& GetKQVariable() const { return FKQVariable; }
  virtual void SetKQVariable(const QString& name) { FKQVariable = name; }
  int GetCurrentIteration() const { return FLoop.CurrentIteration; }  // from 1
  int GetIterationCount() const { return FLoop.IterationCount; }
  void SetIterationCount(int count);

  void ExitLoop() override { FLoop.ExitCalled = true; }
  bool IsLoopAction() const override { return true; }
  void Reset() override;

  QString GetStatusText() const override;

 protected:
  bool NoMoreIterations() const override { return HasNoMoreIterations(FLoop); }

  bool Execute() override;
  void AfterExecute(bool result) override;
  void GetNextActionSource(TKQNextActionSourceState state, TKQNextAction& next) override;

  bool IsRepeating() const { return FLoop.Initialised && FLoop.CurrentIteration > 1; }
  bool GetExitLoopCalled() const { return FLoop.ExitCalled; }

  bool FVariableNotCompulsory = false;

 private:
  QString GetLoopVariable() const override { return FKQVariable; }
  bool IsVariableCompulsory() override { return !FVariableNotCompulsory; }
  bool GetFailIfNoIterations() const override { return FFailIfNoIterations; }
  void ValueSet(const QString& variable, const TVariant& value) override;
  void IterationEnded() override;
  bool AttemptStep(const THeading& heading, const std::function<void()>& step) override {
    return Attempt(heading, step);
  }
  void ShowInInjectedAction();

  QString FKQVariable;
  bool FFailIfNoIterations = false;
  TLoopState FLoop;
};

}  // namespace Tarvo
