#include "Init/StartUp.h"

namespace Tarvo {

void TStartUp::Run() {
  if (FError) std::rethrow_exception(FError);
  if (FStarted) return;
  try {
    for (const TRoutine routine : FRoutines) routine();
    FStarted = true;
  } catch (...) {
    FError = std::current_exception();
    throw;
  }
}

}  // namespace Tarvo
