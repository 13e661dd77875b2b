#include "Actions/Service.h"
#include "Packages/Context.h"
#include "PlugIns/DotNetFramework/ASPNetCompilerAction.h"
#include "PlugIns/DotNetFramework/GACActions.h"
#include "PlugIns/DotNetFramework/OptionsAction.h"
#include "PlugIns/DotNetFramework/Pages.h"
#include "PlugIns/DotNetFramework/RegAsmAction.h"
#include "PlugIns/DotNetFramework/RegSvcsAction.h"

using namespace Tarvo;

extern "C" void Initialize() {}

extern "C" void KQRegister(IPackageLoadContext& context) {
  TCoreActionService& service = ActionService();
  const QString category = u".Net Tools"_s;
  service.RegisterAction<TASPIISRegGeneric>(category, u"RUNASPNETREGIIS"_s);
  service.RegisterAction<TASPNetCompilerAction>(category, u"ASPNETCOMPILER"_s);
  service.RegisterAction<TGACInstallAction>(category, u"GACINSTALL"_s);
  service.RegisterAction<TGACUninstallAction>(category, u"GACUNINSTALL"_s);
  service.RegisterAction<TGACListAction>(category, u"GACLIST"_s);
  service.RegisterAction<TKQRegasmAction>(category, u"RUNREGASM"_s);
  service.RegisterAction<TRegsvcsAction>(category, u"REGSVCS"_s);
  if (context.GetIsIDE()) RegisterDotNetPages();
}
