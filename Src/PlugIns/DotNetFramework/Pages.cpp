#include "PlugIns/DotNetFramework/Pages.h"

#include "PlugIns/DotNetFramework/ASPNetCompilerAction.h"
#include "PlugIns/DotNetFramework/BasePages.h"
#include "PlugIns/DotNetFramework/GACActions.h"
#include "PlugIns/DotNetFramework/OptionsAction.h"
#include "PlugIns/DotNetFramework/RegAsmAction.h"
#include "PlugIns/DotNetFramework/RegSvcsAction.h"

namespace Tarvo {

namespace {

constexpr char TextFiles[] = "Text Files (*.txt)|*.txt|All Files (*.*)|*.*";

class TASPdotNetIISInstallFrame : public TOptionsFrame {
 public:
  TASPdotNetIISInstallFrame()
      : TOptionsFrame("ASP .Net IIS Install", "ASPNET_REGIISS.EXE command line options") {}
};

// Which of its names the application has, the page asks in two steps.
class TASPNetCompilerFrame : public TDotNetToolBaseFrame {
 public:
  TASPNetCompilerFrame() : TDotNetToolBaseFrame("Compiler Options") {
    using enum TPathSpecifier;
    const auto write = [this](TASPNetCompilerAction& action, const TVariant&) {
      action.SetUsePathSpecifier(IsChecked("UseMetabase")   ? apMetabase
                                 : IsChecked("UsePhysical") ? apVirtualPhysical
                                                            : apVirtual);
    };
    Value<TASPNetCompilerAction>(
        "UseMetabase", [](const auto& action) { return action.GetUsePathSpecifier() == apMetabase; }, write);
    Value<TASPNetCompilerAction>(
        "UsePhysical", [](const auto& action) { return action.GetUsePathSpecifier() == apVirtualPhysical; },
        write);

    Heading("Application");
    Radio("UseMetabase", true, "Full IIS metabase path: (-m)");
    Text("FullMetabasePath", "").EnabledWhen("UseMetabase", true);
    Radio("UseMetabase", false, "IIS virtual path: (-v)");
    Text("VirtualDirPath", "").EnabledWhen("UseMetabase", false);
    Radio("UsePhysical", false, "Physical directory determined by IIS (default site)")
        .EnabledWhen("UseMetabase", false);
    Radio("UsePhysical", true, "Use physical directory: (-p)").EnabledWhen("UseMetabase", false);
    Text("PhysicalDirPath", "")
        .Button(SelectFolder("Select Physical Directory"))
        .EnabledWhen("UsePhysical", true)
        .EnabledWhen("UseMetabase", false);
    Heading("Starting directory");
    Text("StartingDirectory", "Starting directory:").Button(SelectFolder("Select Starting Directory"));
  }
};

class TASPNetTargetFrame : public TPropertyPage {
 public:
  TASPNetTargetFrame() : TPropertyPage("Target") {
    Value<TASPNetCompilerAction>(
        "Rebuild", [](const auto& action) { return action.GetUseTargetDir() || action.GetFullRebuild(); },
        [](auto& action, const TVariant& value) { action.SetFullRebuild(value.ToBoolean()); });

    Heading("Target output directory");
    Radio("UseTargetDir", false, "Compile the application in-place");
    Radio("UseTargetDir", true, "Compile the application to target directory:").OnChange([this] {
      SetValue("Rebuild", true);
    });
    Text("TargetDirPath", "").Button(SelectFolder("Select Target Directory")).EnabledWhen("UseTargetDir");
    CheckBox("MakeUpdatable", "Create updatable application (-u)").EnabledWhen("UseTargetDir");
    CheckBox("Overwrite", "Overwrite the target directory (-f)").EnabledWhen("UseTargetDir");
    CheckBox("Debug", "Emit debug information (-d)").EnabledWhen("UseTargetDir");
    CheckBox("Rebuild", "Fully rebuild target application (-c)").EnabledWhen("UseTargetDir", false);
    CheckBox("FixedNames", "Use fixed names for compiled assemblies (-fixednames)")
        .EnabledWhen("UseTargetDir");
    CheckBox("ErrorStack", "Show error stack if fails to compile (-errorstack)");
  }
};

class TASPNetStrongNameFrame : public TPropertyPage {
 public:
  TASPNetStrongNameFrame() : TPropertyPage("Strong Name") {
    using enum TStrongName;
    Heading("Create strong name assembly");
    Radio("UseStrongName", snNone, "Do not sign assembly with strong name key");
    Radio("UseStrongName", snKeyFile, "Use strong name key file: (-keyfile)");
    Text("KeyFilePath", "").Button(OpenFile(AllFiles)).EnabledWhen("UseStrongName", snKeyFile);
    Radio("UseStrongName", snKeyContainer, "Use strong name key container: (-keycontainer)");
    Text("KeyContainerName", "").EnabledWhen("UseStrongName", snKeyContainer);
    CheckBox("AllowPartiallyTrusted", "Allow partially trusted callers (-aptca)")
        .EnabledWhen("UseStrongName", snKeyContainer);
    CheckBox("DelaySigning", "Do not fully sign assembly at creation (-delaysign)")
        .EnabledWhen("UseStrongName", snKeyContainer);
  }
};

// What installing and uninstalling share.
class TGACFrame : public TDotNetToolBaseFrame {
 protected:
  using TDotNetToolBaseFrame::TDotNetToolBaseFrame;

  void AddReference(const char* label) {
    CheckBox("ReferenceCount", label);
    Text("RefScheme", "Scheme :").EnabledWhen("ReferenceCount");
    Text("RefID", "ID :").EnabledWhen("ReferenceCount");
    Text("RefDescription", "Description :").EnabledWhen("ReferenceCount");
    Demand(
        [this] {
          return !IsChecked("ReferenceCount") ||
                 !(GetText("RefScheme").isEmpty() || GetText("RefID").isEmpty() ||
                   GetText("RefDescription").isEmpty());
        },
        "Scheme, ID, and Description are all required for reference counting.");
  }
};

class TGACInstallFrame : public TGACFrame {
 public:
  TGACInstallFrame() : TGACFrame("GAC Install") {
    Heading("Assembly");
    Radio("UseListFile", false, "Assembly path (name of a file which contains an assembly manifest)");
    Text("AssemblyPath", "")
        .Button(OpenFile("Assemblies (*.dll, *.exe)|*.dll;*.exe|All Files (*.*)|*.*"))
        .EnabledWhen("UseListFile", false)
        .Required("Assembly Path is required.");
    Radio("UseListFile", true, "Assembly list file");
    Text("AssemblyListFile", "")
        .Button(OpenFile(TextFiles))
        .EnabledWhen("UseListFile", true)
        .Required("Assembly Listfile is required.");
    CheckBox("Force", "Force re-install (will overwrite an existing assembly with the same name)");
    AddReference("Add reference count");
  }
};

class TGACUninstallFrame : public TGACFrame {
 public:
  TGACUninstallFrame() : TGACFrame("GAC Uninstall") {
    using enum TGACUninstallSource;
    Value<TGACUninstallAction>(
        "Source", [](const auto& action) { return qint32(action.GetSource()); },
        [](auto& action, const TVariant& value) { action.SetSource(TGACUninstallSource(value.ToInt64())); });

    Heading("Assembly");
    Radio("Source", Name, "Assembly name");
    Text("AssemblyName", "").EnabledWhen("Source", Name).Required("Assembly Name is required.");
    Radio("Source", ListFile, "Assembly list file");
    Text("AssemblyListFile", "")
        .Button(OpenFile(TextFiles))
        .EnabledWhen("Source", ListFile)
        .Required("Assembly Listfile is required.");
    Radio("Source", Path, "Assembly path");
    Text("AssemblyPath", "")
        .Button(OpenFile("Assembly Files (*.dll)|*.dll|All Files (*.*)|*.*"))
        .EnabledWhen("Source", Path)
        .Required("Assembly Path is required.");
    CheckBox("Force", "Force uninstall (removes all references to the assembly)");
    AddReference("Uninstall reference to assembly");
  }
};

// Offers all frameworks, and takes any other version.
class TGACListFrame : public TPropertyPage {
 public:
  TGACListFrame() : TPropertyPage("GAC Download Cache") {
    Heading("SDK version");
    Radio("OverrideSDKDefault", false, "Use default SDK version");
    Radio("OverrideSDKDefault", true, "Use");
    ComboBox("SDKVersion", "").Names(InstalledVersions).OnChange([this] {
      SetValue("OverrideSDKDefault", true);
    });
    Heading("Action");
    Radio("DeleteDownloadCache", false, "Lists the contents of the downloaded files cache");
    Radio("DeleteDownloadCache", true, "Deletes the contents of the download cache");
  }

  void WriteActionData(TKQAction& action) override {
    TPropertyPage::WriteActionData(action);
    WriteShownVersion(action, GetText("SDKVersion"));
  }
};

// Registering and unregistering have check boxes in common, which together are the mode.
class TKQRegasmActionFrame : public TDotNetToolBaseFrame {
 public:
  TKQRegasmActionFrame() : TDotNetToolBaseFrame("Regasm Options") {
    using enum TRegAsmMode;
    const auto write = [this](TKQRegasmAction& action, const TVariant&) {
      action.SetRegAsmMode(IsChecked("Unregister")       ? asmUnregister
                           : IsChecked("WritesRegFile")  ? asmGenerateRegFile
                           : IsChecked("HasTypeLibrary") ? asmGenAndRegTLB
                                                         : asmRegister);
      action.SetUnregisterTlb(IsChecked("HasTypeLibrary"));
    };
    Value<TKQRegasmAction>(
        "Unregister", [](const auto& action) { return action.GetRegAsmMode() == asmUnregister; }, write);
    Value<TKQRegasmAction>(
        "WritesRegFile", [](const auto& action) { return action.GetRegAsmMode() == asmGenerateRegFile; },
        write);
    Value<TKQRegasmAction>(
        "HasTypeLibrary",
        [](const auto& action) {
          return action.GetRegAsmMode() == asmGenAndRegTLB ||
                 (action.GetRegAsmMode() == asmUnregister && action.GetUnregisterTlb());
        },
        write);

    Heading("RegAsm mode");
    Radio("Unregister", false, "Register assembly");
    Radio("Unregister", true, "Unregister assembly");
    CheckBox("WritesRegFile", "Generate reg file (/reg):").EnabledWhen("Unregister", false).OnChange([this] {
      if (IsChecked("WritesRegFile")) SetValue("HasTypeLibrary", false);
    });
    Text("GenRegFile", "").Button(SaveFile("Reg File (*.reg)|*.reg")).EnabledWhen("Unregister", false);
    FTypeLibrary = &CheckBox("HasTypeLibrary", "").OnChange([this] {
      if (IsChecked("HasTypeLibrary")) SetValue("WritesRegFile", false);
    });
    Text("ExportToTLB", "").Button(SaveFile("TypeLibrary File (*.tlb)|*.tlb"));
    Heading("Assembly");
    Text("AssemblyPath", "Assembly").Button(OpenFile(AssemblyFiles));
    CheckBox("Codebase", "Create a codebase entry in the registry");
    CheckBox("Registered", "Only refer to already registered type libraries");
    CheckBox("NoLogo", "Suppres the Microsoft startup banner");
    CheckBox("Silent", "Suppress success messages");
    CheckBox("Verbose", "Verbose output");
  }

 protected:
  void Update() override {
    FTypeLibrary->SetLabel(IsChecked("Unregister") ? u"Unregister type library (/tlb):"_s
                                                   : u"Generate and register type library (/tlb):"_s);
  }

 private:
  TPageControl* FTypeLibrary;
};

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

void RegisterDotNetPages() {
  RegisterPages<TASPIISRegGeneric, TASPdotNetIISInstallFrame>();
  RegisterPages<TASPNetCompilerAction, TASPNetCompilerFrame, TASPNetTargetFrame, TASPNetStrongNameFrame>();
  RegisterPages<TGACInstallAction, TGACInstallFrame>();
  RegisterPages<TGACUninstallAction, TGACUninstallFrame>();
  RegisterPages<TGACListAction, TGACListFrame>();
  RegisterPages<TKQRegasmAction, TKQRegasmActionFrame>();
  RegisterPages<TRegsvcsAction, TRegSvcsFrame, TDotNetToolGenericVersionFrame>();
}

}  // namespace Tarvo
