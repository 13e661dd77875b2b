// How a host starts the engine and shuts it down.
#pragma once

namespace Tarvo {

// Called once, on the host's main thread; further calls do nothing, or raise again what the first one did.
// A host with windows makes its QApplication before; where there is none, this makes a QCoreApplication.
void InitCore();

// Drops caches. After it comes TCoreIoC::ReleaseSingletons; a process cannot start the engine again.
void ShutDownCore();

}  // namespace Tarvo
