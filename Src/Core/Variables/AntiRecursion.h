#pragma once

#include "Variables/Interfaces.h"

namespace Tarvo {

// Marks a variable as being computed by this thread, as long as the object lives. So a value that leads back
// to itself is caught wherever its way goes, be it through a file set that expands its own patterns.
class TVariableAntiRecursion {
 public:
  // Raises EVariableRecursionException, with the name behind the message, for a variable that is marked.
  TVariableAntiRecursion(const IVariable& variable, QStringView message);
  ~TVariableAntiRecursion();
  TVariableAntiRecursion(const TVariableAntiRecursion&) = delete;
  TVariableAntiRecursion& operator=(const TVariableAntiRecursion&) = delete;

  static bool IsMarked(const IVariable& variable);

 private:
  const IVariable& FVariable;
  const TVariableAntiRecursion* FOuter;
  int FDepth;
};

}  // namespace Tarvo
