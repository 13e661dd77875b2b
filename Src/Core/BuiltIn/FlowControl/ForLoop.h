#pragma once

#include "Actions/BaseIterator.h"

namespace Tarvo {

// Counts from one number to another, and runs its children for each:
//
//   For [N] = [1] To [3]               1, 2 and 3; afterwards, N is 4
//   For [N] = [3] To [1] Step [-1]     3, 2 and 1
//   For [N] = [3] To [1]               not once, which only fails with "Fail if no iterations"
//   For [N] = [1] To [3] Step [0]      always 1, until an Exit Loop
//
// The children may set N, and so the number that follows. Variables in place of To and Step are read again
// after each turn; one that is not defined makes the loop fail, and so does a child that fails.
class TKQForLoop : public TKQBaseIterator {
 public:
  static void Describe(TClass<TKQForLoop, TKQBaseIterator>& c);
  TKQForLoop() { FVariableNotCompulsory = true; }

  QString GetFormattedDescription() const override;
  bool IsEndless() const override {
    return IsRepeating() && (FStep == 0 || GetIterationCount() >= EndlessRepeats);
  }

 protected:
  bool BeforeFirstIteration() override;
  TVariant GetCurrentValue() override;
  void AfterEachIteration() override;
  bool NoMoreIterations() const override;

 private:
  void ReadEndAndStep();
  qint64 GetBound(int value, bool useVariable, const QString& variable) const;
  qint64 GetLoopValue() const;
  void SetLoopValue(qint64 value);

  int FFromValue = 0, FToValue = 0, FStepValue = 1;
  bool FUseFromVariable = false, FUseToVariable = false, FUseStepVariable = false;
  QString FFromVariable, FToVariable, FStepVariable;
  bool FSubtractOneFromVar = false, FLoopValueInLogTitle = true;

  // Of the run. They are wider than the numbers above, so that a loop up to the greatest of these ends.
  qint64 FTo = 0, FStep = 0, FLoopValue = 0;
};

}  // namespace Tarvo
