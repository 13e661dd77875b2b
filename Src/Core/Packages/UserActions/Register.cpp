#include "Packages/UserActions/Register.h"

#include "Packages/Service.h"
#include "Packages/UserActions/BaseUserAction.h"
#include "Packages/UserActions/ClassBackend.h"
#include "Packages/UserActions/ScriptBackend.h"
#include "Serialization/Registry.h"

namespace Tarvo {

namespace {

std::array<TCustomActionBackendFactory, 4>& Backends() {
  static std::array<TCustomActionBackendFactory, 4> backends{};
  return backends;
}

}  // namespace

TCustomActionBackendFactory CustomActionBackend(TKQUserActionImplType type) {
  return Backends()[size_t(type)];
}

void RegisterCustomActionBackend(TKQUserActionImplType type, TCustomActionBackendFactory factory) {
  Backends()[size_t(type)] = factory;
  CustomActionClasses()[size_t(type)] = &ClassOf<TKQBaseUserAction>();
}

void RegisterUserActions() {
  TSerializationRegistry::RegisterClass<TKQBaseUserAction>();
  RegisterCustomActionBackend(TKQUserActionImplType::atScript, CreateScriptBackend);
  RegisterCustomActionBackend(TKQUserActionImplType::atComObject, CreateClassBackend);
  RegisterCustomActionBackend(TKQUserActionImplType::atRuntimeScript, CreateScriptBackend);
}

}  // namespace Tarvo
