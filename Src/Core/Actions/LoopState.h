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

// Where the run goes from a loop, before or after its children. Before them it runs the event for the
// iteration, if that has not run yet. A loop that could not enter its iteration is left, even when an output
// monitor has made that a success.
void ChooseNextInLoop(TKQAction& loop, TLoopState& state, bool noMoreIterations,
                      TKQNextActionSourceState source, TKQNextAction& next);

// The status text of a loop, for the inherited one.
QString GetIteratorStatusText(const QString& inherited, const TLoopState& state, bool noMoreIterations);

// The events of loops, which the class table of TKQBaseIterator lists. They raise when the script fails.
void CallOnFirstRunScriptEvent(TKQAction& loop);
void CallOnAfterInitialisationEvent(TKQAction& loop, int iterationCount);
void CallOnBeforeEachIterationScript(TKQAction& loop, int iteration);
void CallOnAfterEachIterationScript(TKQAction& loop, int iteration);

}  // namespace Tarvo
