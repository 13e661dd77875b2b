#include "Scripting/Service.h"

namespace Tarvo {

void TCoreScriptingService::RegisterConstant(const QString& name, const TVariant& value) {
  const auto state = FState.Lock();
  state->Names.Constants.insert_or_assign(name, value);
  state->Copy = nullptr;
}

void TCoreScriptingService::RegisterGlobalObject(const QString& name,
                                                 const std::shared_ptr<IDispatch>& object) {
  const auto state = FState.Lock();
  state->Names.GlobalObjects.emplace(name, object);
  state->Copy = nullptr;
}

void TCoreScriptingService::RegisterGlobalWrapper(const std::shared_ptr<IDispatch>& functions) {
  const auto state = FState.Lock();
  state->Names.GlobalWrappers.push_back(functions);
  state->Copy = nullptr;
}

std::shared_ptr<const TCoreScriptingService::TNames> TCoreScriptingService::GetNames() const {
  const auto state = FState.Lock();
  if (!state->Copy) state->Copy = std::make_shared<const TNames>(state->Names);
  return state->Copy;
}

TCoreScriptingService& ScriptNames() {
  static TCoreScriptingService service;
  return service;
}

ICoreScriptingService& CoreScriptingService() { return ScriptNames(); }

}  // namespace Tarvo
