#include "Actions/Service.h"
#include "Packages/Context.h"
#include "PlugIns/DotNetFramework/Pages.h"
#include "PlugIns/DotNetFramework/RegSvcsAction.h"

using namespace Tarvo;

extern "C" void Initialize() {}

extern "C" void KQRegister(IPackageLoadContext& context) {
  TCoreActionService& service = ActionService();
  service.RegisterAction<TRegsvcsAction>(u".Net Tools"_s, u"REGSVCS"_s);
  if (context.GetIsIDE()) RegisterDotNetPages();
}
