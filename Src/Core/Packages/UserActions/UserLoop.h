#pragma once

#include "Actions/LoopState.h"
#include "Packages/UserActions/Backend.h"

namespace Tarvo {

// One step of a loop whose type a package defines: its properties Variable and FailIfNoIterations say how it
// loops, and its implementation gives the values.
class TUserLoopStep : public ILoopSteps {
 public:
  using TAttempt = std::function<bool(const THeading& heading, const std::function<void()>& work)>;

  TUserLoopStep(TLoopState& state, std::shared_ptr<TStringsObject>& items, ICustomIteratorAction& backend,
                TCustomActionExecuteContext& context, bool isScripted, TAttempt attempt);

  bool BeforeFirstIteration() override;
  TVariant GetCurrentValue() override;
  bool NoMoreIterations() const override { return HasNoMoreIterations(FState); }
  QString GetLoopVariable() const override;
  bool IsVariableCompulsory() override { return FBackend.IsVariableCompulsory(FContext); }
  bool GetFailIfNoIterations() const override;
  bool AttemptStep(const THeading& heading, const std::function<void()>& step) override {
    return FAttempt(heading, step);
  }

 private:
  TStoredProperty GetSetting(const QString& name) const;
  QString GetHeading(const QString& heading) const { return FIsScripted ? QString() : heading; }

  TLoopState& FState;
  std::shared_ptr<TStringsObject>& FItems;
  ICustomIteratorAction& FBackend;
  TCustomActionExecuteContext& FContext;
  const bool FIsScripted;  // such a loop explains by itself what goes wrong
  const TAttempt FAttempt;
};

}  // namespace Tarvo
