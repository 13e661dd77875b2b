// What all loops have in common, whether their class is a TKQBaseIterator or stands for user-defined types.
#pragma once

#include "Actions/Base.h"

namespace Tarvo {

// An error that ends a loop, or its start; its message is logged as it is. It may be empty.
class EIteratorException : public EException {
 public:
  using EException::EException;
};

// Where a loop stands.
struct TLoopState {
  bool Initialised = false;  // since its first run, until it is reset
  bool ExitCalled = false;   // by an Exit Loop action, or since there is no further item
  bool Finished = false;     // it was left; entered again, it begins with its children reset
  int CurrentIteration = 0;  // from 1
  int IterationCount = 0;
  bool CountKnown = false;
  QString PendingError;  // of the event before an iteration, for the next run of the loop

  void Reset();
};

// Where the run goes from a loop, before or after its children. Before them it runs the event for the next
// iteration.
void ChooseNextInLoop(TKQAction& loop, TLoopState& state, bool noMoreIterations,
                      TKQNextActionSourceState source, TKQNextAction& next);

// Instead of "Completed".
QString GetIteratorStatusText(const TLoopState& state, bool noMoreIterations);

// The events of loops, as scripts. They raise when the script fails.
void AddIteratorScripts(TStringList& names);
bool InitialiseIteratorScriptParams(const TBuildScript& script,
                                    TScriptParams& params);  // False: no loop event
void CallOnFirstRunScriptEvent(TKQAction& loop);
void CallOnAfterInitialisationEvent(TKQAction& loop, int iterationCount);
void CallOnBeforeEachIterationScript(TKQAction& loop, int iteration);
void CallOnAfterEachIterationScript(TKQAction& loop, int iteration);

}  // namespace Tarvo
