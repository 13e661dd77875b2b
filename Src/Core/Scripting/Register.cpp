#include "Scripting/Register.h"

#include "Scripting/Provider.h"
#include "Utils/Objects/IoC.h"

namespace Tarvo {

void RegisterScripting() {
  TCoreIoCRegister::RegisterSingleton<IKQScriptEngineProvider, TKQScriptEngineProvider>();
}

}  // namespace Tarvo
