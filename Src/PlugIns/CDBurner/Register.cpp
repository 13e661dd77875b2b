#include "Actions/Service.h"
#include "Options/Service.h"
#include "Packages/Context.h"
#include "PlugIns/CDBurner/CreateISOAction.h"
#include "PlugIns/CDBurner/Options.h"
#include "PlugIns/CDBurner/Pages.h"

using namespace Tarvo;

extern "C" void Initialize() {}

extern "C" void KQRegister(IPackageLoadContext& context) {
  const QString category = u"CD/DVD Burning"_s;
  TCoreActionService& service = ActionService();
  service.RegisterAction<TKQCDCreateISOAction>(category, u"CREATEISO"_s);
  OptionsService().RegisterOptionsClass<TKQCDOptions>(u"CDOPTIONS"_s);
  if (context.GetIsIDE()) RegisterDiscPages();
}
