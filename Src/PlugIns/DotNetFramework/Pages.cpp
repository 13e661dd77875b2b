#include "PlugIns/DotNetFramework/Pages.h"

#include "PlugIns/DotNetFramework/BasePages.h"
#include "PlugIns/DotNetFramework/RegSvcsAction.h"

namespace Tarvo {

namespace {

class TRegSvcsFrame : public TPropertyPage {
 public:
  TRegSvcsFrame() : TPropertyPage("Regsvcs Options") {
    using enum TSvcCreateMode;
    Heading("RegSvcs mode");
    Radio("CreateMode", raFindCreate, "Find or create COM+ application and register types (/fc)");
    Radio("CreateMode", raFindExpect, "Find existing COM+ application and register types (/fc /exapp)");
    Radio("CreateMode", raCreate, "Create new COM+ application and register types (/c)");
    Radio("CreateMode", raUninstall, "Uninstall types (/u)");
    Heading("Assembly");
    Text("AssemblyFile", "Assembly")
        .Button(OpenFile("DLL Files (*.dll)|*.dll|All Files (*.*)|*.*", "Select Assembly to Register"));
    Heading("COM+ application options");
    Text("AppName", "Application name (/appname):");
    Text("AppRootDir", "Application root dir (/appdir):");
    Text("PartitionName", "Partition name (/parname):");
    CheckBox("NoReconfigure", "Do not reconfigure target application (/noreconfig)");
    CheckBox("ComponentsOnly", "Configure components only (/componly)");
    CheckBox("UseExistingTypeLibrary", "Use existing type library (/extlb)");
    Heading("Type library file");
    Text("TlbFileName", "Install specific type library (/tlb):").Button(SelectTypeLibrary);
  }

 private:
  // One that stands beside the assembly is kept without its folder.
  static std::optional<QString> SelectTypeLibrary(const TPropertyPage& page, const QString& text) {
    const IStringExpand* const expander = page.GetExpander();
    const QString assembly = page.GetText("AssemblyFile");
    const QString folder = ExtractFilePath(expander ? expander->ExpandString(assembly, false) : assembly);
    const auto file = OpenFile("TLB files (*.tlb)|*.tlb|All Files (*.*)|*.*", "Select Type Library File")(
        page, text.isEmpty() ? folder : text);
    if (!file || folder.isEmpty() || !file->startsWith(folder)) return file;
    return file->mid(folder.size());
  }
};

}  // namespace

void RegisterDotNetPages() { RegisterPages<TRegsvcsAction, TRegSvcsFrame, TDotNetToolGenericVersionFrame>(); }

}  // namespace Tarvo
