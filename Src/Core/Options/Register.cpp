#include "Options/Register.h"

#include "Options/CLR.h"
#include "Options/Crypto.h"
#include "Options/General.h"
#include "Options/Logging.h"
#include "Options/ScriptGlobals.h"
#include "Options/Service.h"
#include "Scripting/Interfaces.h"

namespace Tarvo {

void RegisterOptions() {
  TOptionsService& service = OptionsService();
  service.RegisterOptionsClass<TKQVariableOptions>(u"VARIABLESOPT"_s);
  service.RegisterOptionsClass<TKQValidateOptions>(u"VALIDATEOPTS"_s);
  service.RegisterOptionsClass<TKQScriptDebuggerOptions>(u"SCRIPTDEBUGOPT"_s);
  service.RegisterOptionsClass<TKQLogOptions>(u"LOGOPT"_s);
  service.RegisterOptionsClass<TCryptoOptionsObject>(u"LOGOPT"_s);
  service.RegisterOptionsClass<TKQCLROptions>(u"DOTNETOPT"_s);

  CoreScriptingService().RegisterGlobalWrapper(New<TOptionsAPIGlobalWrapper>());
}

}  // namespace Tarvo
