#include "Platform/ScriptDebugging.h"

#include <mutex>

namespace Tarvo::Platform {

namespace {

std::mutex DebuggerLock;

std::shared_ptr<IApplicationDebugger>& Debugger() {
  static std::shared_ptr<IApplicationDebugger> debugger;
  return debugger;
}

}  // namespace

void ConnectDebugger(std::shared_ptr<IApplicationDebugger> debugger) {
  const std::lock_guard lock(DebuggerLock);
  Debugger().swap(debugger);
}

void DisconnectDebugger() { ConnectDebugger(nullptr); }

std::shared_ptr<IApplicationDebugger> GetDebugger() {
  const std::lock_guard lock(DebuggerLock);
  return Debugger();
}

}  // namespace Tarvo::Platform
