#include "Scripting/Automation/Context.h"

#include <condition_variable>
#include <mutex>

#include "Scripting/Automation/ScriptError.h"
#include "Utils/MainThread.h"
#include "Utils/Path.h"

namespace Tarvo {

TScriptContext::TScriptContext(const QString& folder, std::stop_token stop)
    : FFolder(folder), FStop(std::move(stop)) {}

bool TScriptContext::SetCurrentDir(const QString& folder) {
  const QString path = ExpandPath(folder);
  if (!TPathUtils::DirectoryExists(path)) return false;
  FFolder.Set(path);
  return true;
}

QString TScriptContext::ExpandPath(const QString& path) const {
  return ToHostPath(TPathUtils::ExpandRelativePath(path, GetCurrentDir()));
}

Platform::TEnvironment& TScriptContext::GetEnvironment() {
  const auto environment = FEnvironment.Lock();
  if (!*environment) environment->emplace(Platform::Environment());
  return **environment;
}

void TScriptContext::Sleep(qint64 milliseconds) const {
  TMainThread::WaitFor([&] {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any().wait_for(lock, FStop, std::chrono::milliseconds(milliseconds),
                                           [] { return false; });
  });
  if (FStop.stop_requested()) throw EScriptInterrupted();
}

}  // namespace Tarvo
