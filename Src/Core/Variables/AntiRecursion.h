#pragma once

#include "Variables/Interfaces.h"

namespace Tarvo {

// One level deeper on this thread, in values that need other values or in references within references.
// Raises EVariableRecursionException where it gets too deep for any thread.
class TExpansionLevel {
 public:
  TExpansionLevel();
  ~TExpansionLevel();
  TExpansionLevel(const TExpansionLevel&) = delete;
  TExpansionLevel& operator=(const TExpansionLevel&) = delete;
};

// Marks a variable as being computed by this thread, as long as the object lives. So a value that leads back
// to itself is caught wherever its way goes, be it through a file set that expands its own patterns.
class TVariableAntiRecursion {
 public:
  // Raises EVariableRecursionException, with the name behind the message, for a variable that is marked.
  TVariableAntiRecursion(const IVariable& variable, QStringView message);
  ~TVariableAntiRecursion();
  static bool IsMarked(const IVariable& variable);
  TVariableAntiRecursion(const TVariableAntiRecursion&) = delete;
  TVariableAntiRecursion& operator=(const TVariableAntiRecursion&) = delete;

 private:
  const TExpansionLevel FLevel;
  const IVariable& FVariable;
  const TVariableAntiRecursion* const FOuter;
};

}  // namespace Tarvo
