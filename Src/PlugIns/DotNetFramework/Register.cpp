#include "Packages/Context.h"
#include "PlugIns/DotNetFramework/ASPNetCompilerAction.h"
#include "PlugIns/DotNetFramework/GACActions.h"
#include "PlugIns/DotNetFramework/OptionsAction.h"
#include "PlugIns/DotNetFramework/RegAsmAction.h"
#include "PlugIns/DotNetFramework/RegSvcsAction.h"

using namespace Tarvo;

extern "C" void Initialize() {}

extern "C" void KQRegister(IPackageLoadContext& context) {
  const bool withPages = context.GetIsIDE();
  RegisterASPIISReg(withPages);
  RegisterASPNetCompiler(withPages);
  RegisterGACActions(withPages);
  RegisterRegAsm(withPages);
  RegisterRegSvcs(withPages);
}
