#include "Scripting/Automation/Objects.h"

#include "Scripting/Automation/ScriptError.h"
#include "Utils/NameMap.h"

namespace Tarvo {

std::shared_ptr<IDispatch> CreateAutomationObject(const QString& name,
                                                  const std::shared_ptr<TScriptContext>&) {
  throw EScriptError(TScriptErrorNumber::CannotCreateObject, name);
}

}  // namespace Tarvo
