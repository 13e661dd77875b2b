#include "Actions/Service.h"
#include "Packages/Context.h"
#include "PlugIns/Professional/EncryptPackageAction.h"
#include "PlugIns/Professional/FileDependencyAction.h"
#include "PlugIns/Professional/Pages.h"
#include "PlugIns/Professional/SpellCheckAction.h"

using namespace Tarvo;

extern "C" void Initialize() {}

extern "C" void KQRegister(IPackageLoadContext& context) {
  TCoreActionService& service = ActionService();
  service.RegisterAction<TFileDependencyAction>(u"Files & Directories"_s, u"FILEDEP"_s);
  service.RegisterAction<TKQSpellCheckAction>(u"Misc"_s, u"HSPELL"_s);
  service.RegisterAction<TKQKitforgeEncryptPkgAction>(u"Misc"_s, u"HEXPORTKQAP"_s);
  if (context.GetIsIDE()) RegisterProfessionalPages();
}
