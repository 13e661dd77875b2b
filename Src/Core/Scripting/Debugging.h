#pragma once

#include <stop_token>
#include <vector>

#include "Platform/ScriptDebugging.h"
#include "Scripting/ActiveScript.h"

namespace Tarvo {

struct TScriptText;

// Halts a script where it asks for that and at its breakpoints, which are lines of the first of its texts,
// and from there on where the debugger wants it.
class TScriptDebugger {
 public:
  TScriptDebugger(std::shared_ptr<Platform::IApplicationDebugger> debugger, IActiveScript& script,
                  const std::vector<TScriptText>& texts, std::vector<int> breakPoints, std::stop_token stop)
      : FDebugger(std::move(debugger)),
        FScript(script),
        FTexts(texts),
        FBreakPoints(std::move(breakPoints)),
        FStop(std::move(stop)) {}

  void OnLine(const TScriptPosition& position, int depth, bool isHalt);  // the line hook of the script

 private:
  class THaltedScript;

  const std::shared_ptr<Platform::IApplicationDebugger> FDebugger;
  IActiveScript& FScript;
  const std::vector<TScriptText>& FTexts;
  const std::vector<int> FBreakPoints;
  const std::stop_token FStop;
  bool FHasHalted = false;  // before the statement that runs now
  int FDeepestStep = 0;     // it also halts where at most so many procedures are running
};

}  // namespace Tarvo
