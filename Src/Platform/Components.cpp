#include "Platform/Components.h"

#include <map>
#include <mutex>

namespace Tarvo::Platform {

namespace {

std::mutex FactoriesLock;

std::map<QString, TComponentFactory>& Factories() {
  static std::map<QString, TComponentFactory> factories;
  return factories;
}

}  // namespace

void RegisterComponent(const QString& progID, TComponentFactory factory) {
  const std::lock_guard lock(FactoriesLock);
  Factories().emplace(progID.toCaseFolded(), factory);
}

std::shared_ptr<IComponent> CreateComponent(const QString& progID) {
  TComponentFactory factory = nullptr;
  {
    const std::lock_guard lock(FactoriesLock);
    const auto found = Factories().find(progID.toCaseFolded());
    if (found != Factories().end()) factory = found->second;
  }
  return factory ? factory() : nullptr;
}

}  // namespace Tarvo::Platform
