#include "Actions/Service.h"
#include "Options/Service.h"
#include "Packages/Context.h"
#include "PlugIns/CDBurner/BurnActions.h"
#include "PlugIns/CDBurner/CreateISOAction.h"
#include "PlugIns/CDBurner/DriveActions.h"
#include "PlugIns/CDBurner/Options.h"
#include "PlugIns/CDBurner/Pages.h"

using namespace Tarvo;

extern "C" void Initialize() {}

extern "C" void KQRegister(IPackageLoadContext& context) {
  const QString category = u"CD/DVD Burning"_s;
  TCoreActionService& service = ActionService();
  service.RegisterAction<TKQCDBurnCDAction>(category, u"BURNCD"_s);
  service.RegisterAction<TKQCDCreateISOAction>(category, u"CREATEISO"_s);
  service.RegisterAction<TKQCDBurnISOAction>(category, u"BURNISO"_s);
  service.RegisterAction<TKQCDCheckReadyAction>(category, u"CDREADY"_s);
  service.RegisterAction<TKQCDEraseCDRWAction>(category, u"ERASECDRW"_s);
  OptionsService().RegisterOptionsClass<TKQCDOptions>(u"CDOPTIONS"_s);
  if (context.GetIsIDE()) RegisterDiscPages();
}
