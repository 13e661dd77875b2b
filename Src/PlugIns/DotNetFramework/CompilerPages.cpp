#include "PlugIns/DotNetFramework/CompilerPages.h"

#include "PlugIns/DotNetFramework/BasePages.h"
#include "PlugIns/DotNetFramework/CSharpCompilerAction.h"
#include "PlugIns/DotNetFramework/JSharpCompilerAction.h"
#include "PlugIns/DotNetFramework/VBDotNetCompilerAction.h"

namespace Tarvo {

void RegisterCompilers() {
  ActionService().RegisterAction<TKQCSharpCompilerAction>(u".Net Tools"_s, {});
  ActionService().RegisterAction<TKQVBDotNetCompilerAction>(u".Net Tools"_s, {}, u"Visual Basic"_s);
  ActionService().RegisterAction<TKQJSharpCompilerAction>(u".Net Tools"_s, {});
}

}  // namespace Tarvo
