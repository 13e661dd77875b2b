// Types of actions that the package brings without offering them. A host that wants them, as the tests do,
// calls this function after it has loaded the package. Each family of tools has one of its own, which is
// called here.
#include "PlugIns/DotNetFramework/AssemblyInfoActions.h"
#include "PlugIns/DotNetFramework/Compilers/CompilerPages.h"
#include "PlugIns/DotNetFramework/Demeanor.h"
#include "PlugIns/DotNetFramework/Dotfuscator.h"
#include "PlugIns/DotNetFramework/FxCop.h"
#include "PlugIns/DotNetFramework/MSBuildAction.h"
#include "PlugIns/DotNetFramework/NAnt.h"
#include "PlugIns/DotNetFramework/NDoc.h"
#include "PlugIns/DotNetFramework/NUnitAction.h"
#include "PlugIns/DotNetFramework/SandCastle.h"
#include "PlugIns/DotNetFramework/ToolPages.h"
#include "PlugIns/DotNetFramework/XenoCode.h"

extern "C" void RegisterOtherTools() {
  Tarvo::RegisterSDKTools();
  Tarvo::RegisterAssemblyInfoActions();
  Tarvo::RegisterSandCastle();
  Tarvo::RegisterFxCop();
  Tarvo::RegisterNDoc();
  Tarvo::RegisterMSBuild();
  Tarvo::RegisterNAnt();
  Tarvo::RegisterNUnit();
  Tarvo::RegisterDotfuscator();
  Tarvo::RegisterDemeanor();
  Tarvo::RegisterXenoCode();
  Tarvo::RegisterCompilers();
  Tarvo::RegisterProjectCompilers();
}
