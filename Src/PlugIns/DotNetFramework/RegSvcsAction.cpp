#include "PlugIns/DotNetFramework/RegSvcsAction.h"

#include "PlugIns/DotNetFramework/BasePages.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

using enum TSvcCreateMode;

void TRegsvcsAction::Describe(TClass<TRegsvcsAction, TKQDotNetAction>& c) {
  using T = TRegsvcsAction;
  c.StoredAs("action.dotnet.regsvcs.execute")
      .Title("Serviced Components Installation Tool  [REGSVCS]")
      .Help("Installs the services of an assembly in COM+, by regsvcs.");
  c.HelpPage("Plugins\\Regsvcs.html", 6740);
  c.Property("AssemblyFile", &T::FAssemblyFile);
  c.Property("AppRootDir", &T::FAppRootDir);
  c.Property("AppName", &T::FAppName);
  c.Property("CreateMode", &T::FCreateMode).Default(raFindCreate);
  c.Property("ComponentsOnly", &T::FComponentsOnly).Default(false);
  c.Property("UseExistingTypeLibrary", &T::FUseExistingTypeLibrary).Default(false);
  c.Property("NoReconfigure", &T::FNoReconfigure).Default(false);
  c.Property("PartitionName", &T::FPartitionName);
  c.Property("TlbFileName", &T::FTlbFileName);
  c.Property("QuietMode", &T::FQuietMode).Default(false).Help("Write no messages");
}

bool TRegsvcsAction::Validate(TKQActionValidationError& errors) {
  return CheckIsSet(errors, FAssemblyFile, u"Assembly File Name"_s, u"No Assembly specified to register."_s);
}

// The tool starts in the folder of this file, so its path has to be a full one.
QString TRegsvcsAction::GetAssembly() const {
  return ToFullPath(ExpandOrFail(u"Assembly File Path"_s, FAssemblyFile, true));
}

bool TRegsvcsAction::GetCommandLine(TCommandLine& line) {
  line.AddArgument(FCreateMode == raCreate ? u"/c"_s : FCreateMode == raUninstall ? u"/u"_s : u"/fc"_s);
  if (FCreateMode == raFindExpect) line.AddArgument(u"/exapp"_s);
  line.SetDefValueSep(u":"_s);
  AddIfSet(line, u"/appdir"_s, ExpandPath(u"Application Root Directory"_s, FAppRootDir));
  AddIfSet(line, u"/appname"_s, ExpandOrFail(u"Application Name"_s, FAppName));
  AddIfSet(line, u"/parname"_s, ExpandOrFail(u"COM+ Partition Name"_s, FPartitionName));
  if (FCreateMode != raUninstall) {
    AddSwitches(line, {{FComponentsOnly, u"/componly"_s}, {FUseExistingTypeLibrary, u"/extlb"_s}});
    if (FCreateMode != raCreate) line.AddArgument(FNoReconfigure ? u"/noreconfig"_s : u"/reconfig"_s);
    AddIfSet(line, u"/tlb"_s, ExpandPath(u"TLB Filename"_s, FTlbFileName));
  }
  AddSwitches(line, {{FQuietMode, u"/q"_s}});
  line.AddArgument({}, GetAssembly());
  return true;
}

void TRegsvcsAction::BeforeExecute(TCommandLine& line) {
  TKQDotNetAction::BeforeExecute(line);
  LogInfo(u"Command line : regsvcs "_s + line.GetAsLogString());
}

QString TRegsvcsAction::GetStartingDir(const QString&) {
  return ExcludeTrailingPathDelimiter(ExtractFilePath(GetAssembly()));
}

// Pages

namespace {

class TRegSvcsFrame : public TPropertyPage {
 public:
  TRegSvcsFrame() : TPropertyPage("Regsvcs Options") {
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

void RegisterRegSvcs(bool withPages) {
  RegisterOfferedTool<TRegsvcsAction, TRegSvcsFrame, TDotNetToolGenericVersionFrame>(u"REGSVCS"_s, withPages);
}

}  // namespace Tarvo
