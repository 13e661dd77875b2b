// Types of actions that the package brings without offering them. A host that wants them, as the tests do,
// calls this function after it has loaded the package. Each family of tools has one of its own, which is
// called here.
#include "PlugIns/DotNetFramework/AssemblyInfoActions.h"
#include "PlugIns/DotNetFramework/ComReferenceFixAction.h"
#include "PlugIns/DotNetFramework/Compilers/CSharpCompilerAction.h"
#include "PlugIns/DotNetFramework/Compilers/JSharpCompilerAction.h"
#include "PlugIns/DotNetFramework/Compilers/ProjectCompilerActions.h"
#include "PlugIns/DotNetFramework/Compilers/VBDotNetCompilerAction.h"
#include "PlugIns/DotNetFramework/Demeanor.h"
#include "PlugIns/DotNetFramework/Dotfuscator.h"
#include "PlugIns/DotNetFramework/FxCop.h"
#include "PlugIns/DotNetFramework/MSBuildAction.h"
#include "PlugIns/DotNetFramework/MSILAssemblerAction.h"
#include "PlugIns/DotNetFramework/MageAction.h"
#include "PlugIns/DotNetFramework/NAnt.h"
#include "PlugIns/DotNetFramework/NDoc.h"
#include "PlugIns/DotNetFramework/NGenActions.h"
#include "PlugIns/DotNetFramework/NUnitAction.h"
#include "PlugIns/DotNetFramework/OptionsAction.h"
#include "PlugIns/DotNetFramework/ResGenAction.h"
#include "PlugIns/DotNetFramework/SandCastle.h"
#include "PlugIns/DotNetFramework/StrongNameActions.h"
#include "PlugIns/DotNetFramework/TypeLibraryActions.h"
#include "PlugIns/DotNetFramework/XenoCode.h"

extern "C" void RegisterOtherTools() {
  Tarvo::RegisterStrongNameActions();
  Tarvo::RegisterMage();
  Tarvo::RegisterAL();
  Tarvo::RegisterTypeLibraryActions();
  Tarvo::RegisterNGenActions();
  Tarvo::RegisterMSILAssembler();
  Tarvo::RegisterResGen();
  Tarvo::RegisterComReferenceFix();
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
  Tarvo::RegisterCSharpCompiler();
  Tarvo::RegisterVBDotNetCompiler();
  Tarvo::RegisterJSharpCompiler();
  Tarvo::RegisterProjectCompilers();
}
