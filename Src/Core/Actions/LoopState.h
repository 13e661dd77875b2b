// What all loops have in common, whether their class is a TKQBaseIterator or stands for user-defined types.
#pragma once

#include "Actions/Base.h"

namespace Tarvo {

// Where a loop stands.
struct TLoopState {
  // On the way from one iteration to the next.
  enum class TPhase {
    Running,   // the event before the iteration and the children, or they have run
    Over,      // the event after it has run as well
    Entering,  // the next iteration is the current one, but its value is not set
    Ready      // it can begin
  };

  bool Initialised = false;  // since its first run, until it is reset
  bool ExitCalled = false;   // by an Exit Loop action, or since there is no further item
  bool Finished = false;     // it was left: entered again, it begins anew, as do the loops in it
  int CurrentIteration = 0;  // from 1
  int IterationCount = 0;
  bool CountKnown = false;
  TPhase Phase = TPhase::Ready;
  QString PendingError;  // of the event before the iteration, for the next run of the loop

  void Reset();  // keeps the numbers, for the status text
};

// What the steps of a loop need of it. Everything may raise an EFailAction, whose message is then all that
// the log says.
class ILoopSteps {
 public:
  virtual ~ILoopSteps() = default;
  virtual bool BeforeFirstIteration() { return true; }  // False: the loop cannot start
  virtual TVariant GetCurrentValue() = 0;
  virtual bool NoMoreIterations() const = 0;
  virtual void AfterEachIteration() {}
  virtual void AfterLastIteration() {}

  virtual QString GetLoopVariable() const = 0;  // that gets the values; empty: none
  virtual bool IsVariableCompulsory() = 0;
  virtual bool GetFailIfNoIterations() const = 0;
  virtual void ValueSet(const QString& /*variable*/, const TVariant& /*value*/) {}
  virtual void IterationEnded() {}

  // Hands both to TKQAction::Attempt.
  virtual bool AttemptStep(const THeading& heading, const std::function<void()>& step) = 0;
};

// One run of the loop itself, which enters the next iteration or ends the loop. AfterLoopStep tells what has
// become of the attempt.
bool RunLoopStep(TKQAction& loop, TLoopState& state, ILoopSteps& steps);
void AfterLoopStep(TLoopState& state, bool result);
bool HasNoMoreIterations(const TLoopState& state);  // as far as the state tells

// Where the run goes from a loop, before or after its children. Before them it runs the event for the
// iteration, if that has not run yet. A loop that could not enter its iteration is left, even when an output
// monitor has made that a success.
void ChooseNextInLoop(TKQAction& loop, TLoopState& state, bool noMoreIterations,
                      TKQNextActionSourceState source, TKQNextAction& next);

// The status text of a loop, for the inherited one.
QString GetIteratorStatusText(const QString& inherited, const TLoopState& state, bool noMoreIterations);

}  // namespace Tarvo
