#include "Packages/UserActions/Register.h"

#include "Packages/UserActions/BaseUserAction.h"
#include "Packages/UserActions/ClassBackend.h"
#include "Packages/UserActions/ScriptBackend.h"
#include "Serialization/Registry.h"

namespace Tarvo {

void RegisterUserActions() {
  TSerializationRegistry::RegisterClass<TKQBaseUserAction>();
  CustomActionClasses() = {CreateScriptBackend, CreateClassBackend, nullptr, CreateScriptBackend};
}

std::array<TCustomActionBackendFactory, 4>& CustomActionClasses() {
  static std::array<TCustomActionBackendFactory, 4> classes{};
  return classes;
}

}  // namespace Tarvo
