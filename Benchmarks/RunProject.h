#pragma once

#include "Project/Project.h"
#include "Stepping/ProjectRunner.h"
#include "Utils/MainThread.h"

namespace Tarvo {

// Runs the start list, and answers whether it has succeeded.
inline bool RunProject(const std::shared_ptr<TKQApplication>& instance) {
  TProjectRunner runner;
  runner.Init(std::make_shared<TStepper>());
  runner.SetProject(instance);
  runner.Run();
  TMainThread::WaitUntil([&runner] { return !runner.GetIsRunning(); });
  return runner.GetResult()->Success;
}

}  // namespace Tarvo
