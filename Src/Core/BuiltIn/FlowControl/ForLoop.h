#pragma once

#include "Actions/BaseIterator.h"

namespace Tarvo {

// Counts from one number to another. The children may set the loop variable, and so the number that follows.
class TKQForLoop : public TKQBaseIterator {
 public:
  static void Describe(TClass<TKQForLoop, TKQBaseIterator>& c);
  TKQForLoop() { FVariableNotCompulsory = true; }

  QString GetFormattedDescription() const override;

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
