#include "PlugIns/DotNetFramework/ToolPages.h"

#include "PlugIns/DotNetFramework/BasePages.h"
#include "PlugIns/DotNetFramework/ComReferenceFixAction.h"
#include "PlugIns/DotNetFramework/MSILAssemblerAction.h"
#include "PlugIns/DotNetFramework/MageAction.h"
#include "PlugIns/DotNetFramework/NGenActions.h"
#include "PlugIns/DotNetFramework/ResGenAction.h"
#include "PlugIns/DotNetFramework/StrongNameActions.h"
#include "PlugIns/DotNetFramework/TypeLibraryActions.h"
#include "Utils/Path.h"
#include "Utils/Strings.h"

namespace Tarvo {

namespace {

constexpr char KeyFiles[] = "Key File (*.snk)|*.snk";
constexpr char Manifests[] = "Manifest Files (*.manifest)|*.manifest|All Files|*.*";

class TALGenericFrame : public TOptionsFrame {
 public:
  TALGenericFrame() : TOptionsFrame("Run AL.EXE", "AL.EXE command line options") {}
};

class TSNGenericFrame : public TOptionsFrame {
 public:
  TSNGenericFrame() : TOptionsFrame("Run SN.EXE", "SN.EXE command line options") {}
};

// Strong names.

class TSNGenerateKeyPairFrame : public TDotNetToolBaseFrame {
 public:
  TSNGenerateKeyPairFrame() : TDotNetToolBaseFrame("Generate Key Pair") {
    Heading("Output file");
    Text("OutputFile", "Output file")
        .Button([](const TPropertyPage& page, const QString& text) {
          return SaveFile(KeyFiles)(page, text.isEmpty() ? u"keypair.snk"_s : text);
        })
        .Required("Output file cannot be blank");
  }
};

class TSNVerifySNFrame : public TDotNetToolBaseFrame {
 public:
  TSNVerifySNFrame() : TDotNetToolBaseFrame("Verify Strong Name") {
    Heading("Options");
    CheckBox("Force", "Force");
    CheckBox("FailIfValid", "Fail if valid strong name");
    Heading("Assembly");
    Text("Assembly", "Assembly").Button(OpenFile(AssemblyFiles));
  }
};

class TSNInstallKeyPairFrame : public TDotNetToolBaseFrame {
 public:
  TSNInstallKeyPairFrame() : TDotNetToolBaseFrame("Install Key Pair") {
    Heading("Options");
    Text("KeyFile", "Key file:").Button(OpenFile(KeyFiles));
    Text("ContainerFile", "Container:").Button(OpenFile());
  }
};

class TSNExtractKeyFrame : public TDotNetToolBaseFrame {
 public:
  TSNExtractKeyFrame() : TDotNetToolBaseFrame("Extract Public Key") {
    using enum TSNExtractFromType;
    using enum TSNExtractToType;
    Heading("Input file");
    Radio("ExtractFromType", extractFromKeyFile, "Extract the public key from a key file");
    Text("FromKeyFile", "").Button(OpenFile(KeyFiles)).EnabledWhen("ExtractFromType", extractFromKeyFile);
    Radio("ExtractFromType", extractFromAssembly, "Extract the public key from an assembly");
    Text("FromAssembly", "")
        .Button(OpenFile(AssemblyFiles))
        .EnabledWhen("ExtractFromType", extractFromAssembly);
    Radio("ExtractFromType", extractFromContainer, "Extract the public key from a container");
    Text("FromContainer", "").EnabledWhen("ExtractFromType", extractFromContainer);
    Heading("Output");
    Radio("ExtractToType", extractToKeyFile, "Output to key file");
    Text("ToKeyFile", "").Button(SaveFile(KeyFiles)).EnabledWhen("ExtractToType", extractToKeyFile);
    Radio("ExtractToType", extractToCSV, "Output to CSV");
    Text("ToCSV", "").Button(SaveFile("CSV Files (*.csv)|*.csv")).EnabledWhen("ExtractToType", extractToCSV);
    Radio("ExtractToType", extractToClipboard, "Output to clipboard as CSV");
  }
};

class TSNResignFrame : public TDotNetToolBaseFrame {
 public:
  TSNResignFrame() : TDotNetToolBaseFrame("Re-sign Assembly") {
    Heading("Assembly");
    Text("Assembly", "Assembly").Button(OpenFile(AssemblyFiles));
    Heading("Key");
    Radio("UseKeyFile", true, "Key file");
    Text("KeyFile", "").Button(OpenFile(KeyFiles)).EnabledWhen("UseKeyFile", true);
    Radio("UseKeyFile", false, "Container");
    Text("Container", "").EnabledWhen("UseKeyFile", false);
  }
};

// Manifests.

class TKQMageActionFrame : public TDotNetToolBaseFrame {
 public:
  TKQMageActionFrame() : TDotNetToolBaseFrame("Mage Options") {
    Text("ProjectPath", "Project path").Button(SelectFolder());
    Text("ProjectName", "Project name");
    Text("Version", "Project version");
    DropDown("TargetProcessor", "Target processor").Choices({"msil", "x86", "ia64", "amd64"});
    DropDown("TrustLevel", "Trust level").Choices({"Internet", "Intranet", "FullTrust"});
    Heading("Manifest signing");
    Text("Certificate", "Certificate path").Button(OpenFile("Certificate Files (*.pfx)|*.pfx|All Files|*.*"));
    Password("CertPassword", "Certificate password");
  }
};

class TKQMageModeFrame : public TPropertyPage {
 public:
  TKQMageModeFrame() : TPropertyPage("Manifest Options") {
    using enum TKQDotNetManifestMode;
    Heading("Manifest options");
    Radio("ManifestType", mmApplication, "Application manifest");
    Text("ApplicationFilesPath", "Application files")
        .Button(SelectFolder())
        .EnabledWhen("ManifestType", mmApplication);
    Text("AppToFile", "Filename (leave blank for default)")
        .Button(SaveFile(Manifests))
        .EnabledWhen("ManifestType", mmApplication);
    Radio("ManifestType", mmDeployment, "Deployment manifest");
    Text("AppManifestPath", "Application manifest path")
        .Button(OpenFile(Manifests))
        .EnabledWhen("ManifestType", mmDeployment);
    Text("ProviderUrl", "Provider URL").EnabledWhen("ManifestType", mmDeployment);
    CheckBox("InstallLocal", "Allow local install").EnabledWhen("ManifestType", mmDeployment);
    Text("DeployToFile", "Filename (leave blank for default)")
        .Button(SaveFile("Application Files (*.application)|*.application|All Files|*.*"))
        .EnabledWhen("ManifestType", mmDeployment);
    Radio("ManifestType", mmUpdate, "Update manifest");
    Text("UpdateTarget", "Target manifest")
        .Button(OpenFile("All Files|*.*"))
        .EnabledWhen("ManifestType", mmUpdate);
  }
};

// Type libraries.

class TTLBExportFrame : public TDotNetToolBaseFrame {
 public:
  TTLBExportFrame() : TDotNetToolBaseFrame("TLB Export Options") {
    Heading("Files");
    Text("AssemblyName", "Assembly").Button(OpenFile(AssemblyFiles));
    Text("OutputFile", "Type library output file").Button(SaveFile("TypeLibrary Files (*.tlb)|*.tlb"));
    Text("NamesCaseFile", "Capitalization file")
        .Button(OpenFile("Capitalization File (*.txt)|*.txt|All Files|*.*"));
    Heading("Options");
    CheckBox("NoLogo", "Don't display Logo");
    CheckBox("Silent", "Don't display success messages");
  }
};

class TTLBImportFrame : public TDotNetToolBaseFrame {
 public:
  TTLBImportFrame() : TDotNetToolBaseFrame("Files && Options") {
    Heading("Files");
    Text("TypeLibraryName", "Type library name")
        .Button(OpenFile("TLB & DLL Files (*.tlb;*.dll)|*.tlb;*.dll|TLB Files (*.tlb)|*.tlb|"
                         "DLL Files (*.dll)|*.dll|All Files|*.*"));
    Text("ResourceID", "Resource ID");
    Text("AssemblyOutFile", "Assembly output file")
        .Button(SaveFile("Assemblies (*.dll, *.exe)|*.dll;*.exe|All Files|*.*"));
    Heading("Options");
    Text("Namespace", "Namespace");
    Text("AsmVersion", "Version number of assembly");
    CheckBox("AllowUnsafe", "Produce interfaces without runtime security checks (/unsafe)");
    CheckBox("Primary", "Produce a primary interop assembly (/primary)");
    CheckBox("SysArray", "Import SAFEARRAY as System.Array (/sysarray)");
    CheckBox("Transform",
             "Apply the [out, retval] parameter transformation to methods of disp only interfaces");
  }
};

class TTLBImportSNFrame : public TPropertyPage {
 public:
  TTLBImportSNFrame() : TPropertyPage("Strong Name") {
    constexpr char Files[] = "Key File (*.snk)|*.snk|All Files|*.*";
    Heading("Strong name");
    Text("PublicKeyFile", "Public key file").Button(OpenFile(Files));
    Text("KeyFile", "Key file").Button(OpenFile(Files));
    Text("KeyContainer", "Key container");
    CheckBox("DelaySign", "Delay sign");
  }
};

class TTLBImportReferencesFrame : public TPropertyPage {
 public:
  TTLBImportReferencesFrame() : TPropertyPage("References") {
    CheckBox("StrictRef", "Only use assemblies specified here");
    Lines("References", "References");
    Entry("References", "Reference").Button(OpenFile("Assemblies (*.dll, *.exe)|*.dll;*.exe"));
  }
};

class TTLBImpLoggingFrame : public TPropertyPage {
 public:
  TTLBImpLoggingFrame() : TPropertyPage("Logging") {
    Heading("Logging options");
    CheckBox("NoLogo", "Supress logo (/nologo)");
    CheckBox("Silent", "Suppress all output except errors (/silent)");
    CheckBox("Verbose", "Display extra information (/verbose)");
  }
};

// Native images.

class TNGen20AssemblyFrame : public TDotNetToolBaseFrame {
 public:
  TNGen20AssemblyFrame() : TDotNetToolBaseFrame("Assembly") {
    Heading("Assembly");
    Radio("UseAssemblyName", false, "Specify assembly by file:");
    Text("AssemblyPath", "")
        .Button(OpenFile("Executables, Libraries (*.exe,*.dll)|*.exe;*.dll|All Files|*.*", "Select Assembly"))
        .EnabledWhen("UseAssemblyName", false);
    Radio("UseAssemblyName", true, "Specify an assembly in the global assembly cache:");
    Lines("AssemblyName", "")
        .Hint(
            "(To select specific assembly properties, separate them with commas, ie: MyAssemblyName, "
            "Version=2.1.0, processorArchitecture=MSIL)")
        .EnabledWhen("UseAssemblyName", true);
  }
};

// Only what is installed has a priority.
class TNGen20OptionsFrame : public TPropertyPage {
 public:
  explicit TNGen20OptionsFrame(bool hasPriority = false) : TPropertyPage("Options") {
    Heading("Scenarios");
    CheckBox("Debug", "Generate images for use with a debugger (/Debug)");
    CheckBox("Profile", "Generate images for use with a profiler (/Profile)");
    CheckBox("NoDep", "Minimise the native image dependencies that are generated (/NoDependencies)");

    Heading("Configuration");
    AddConfiguration("UseExecConfig", "Configure using executable assembly (/ExeConfig:)", "ExeConfigPath",
                     OpenFile("Executables|*.exe|All Files|*.*", "Select Executable"), "UseAppBase");
    AddConfiguration("UseAppBase", "Configure using appbase directory (/AppBase:)", "AppBasePath",
                     SelectFolder("Select App Base Directory"), "UseExecConfig");

    Heading("Options");
    CheckBox("Queued", "Queue for execution by the native image service (/queue)");
    if (hasPriority)
      DropDown("QueuePriority", "... with priority")
          .Choices({{"1 (highest)", 1}, {"2", 2}, {"3 (lowest)", 3}});
    CheckBox("Verbose", "Verbose execution (/verbose)");
  }

 private:
  // One of the two is used at most. What is browsed for is used.
  void AddConfiguration(const char* use, const char* label, const char* path, const TTextEditor& browse,
                        const char* other) {
    CheckBox(use, label).OnChange([=, this] {
      if (IsChecked(use)) SetValue(other, false);
    });
    Text(path, "").Button([=, this](const TPropertyPage& page, const QString& text) {
      const auto chosen = browse(page, text);
      if (chosen) {
        SetValue(use, true);
        SetValue(other, false);
      }
      return chosen;
    });
  }
};

class TNGen20InstallOptionsFrame : public TNGen20OptionsFrame {
 public:
  TNGen20InstallOptionsFrame() : TNGen20OptionsFrame(true) {}
};

class TNGen20UpdateFrame : public TDotNetToolBaseFrame {
 public:
  TNGen20UpdateFrame() : TDotNetToolBaseFrame("Options") {
    Heading("Options");
    CheckBox("Queued", "Queue for execution by the native image service (/queue)");
    CheckBox("Verbose", "Verbose execution (/verbose)");
  }
};

// Sources in the intermediate language.
class TMSILAssemblerFrame : public TPropertyPage {
 public:
  TMSILAssemblerFrame() : TPropertyPage("Assembly Source") {
    Value<TKQMSILAssemblerAction>(
        "Sources", [](const auto& action) { return action.GetSourceFile(); },
        [](auto& action, const TVariant& value) { action.SetSourceFile(Trim(value.ToText()).toString()); });
    Lines("Sources", "Source file(s)")
        .Hint("(Put each source file on a new line)")
        .Add("Add file...", [this](const TPropertyPage& page, const QString&) {
          const auto file = OpenFile("MSIL Source Files (*.il)|*.il|All Files (*.*)|*.*",
                                     "Select Source File")(page, FLastFile);
          if (file) FLastFile = *file;
          return file;
        });
    Text("ResourceFile", "Resource file (optional):")
        .Button(OpenFile("Resource Files (*.res)|*.res|All Files (*.*)|*.*", "Select Resource File"));
    Text("OutputFile", "Output file (optional):")
        .Button(SaveFile("Executables, DLL files (*.exe,*.dll)|*.exe;*.dll|All Files (*.*)|*.*",
                         "Select Output File"));
    Radio("BuildDLL", false, "Create executable file (/exe)");
    Radio("BuildDLL", true, "Create DLL library file (/dll)");

    Heading("Compiler options");
    CheckBox("Debug", "Generate debug info (/debug)");
    CheckBox("Quiet", "Suppress assembler progress output (/quiet)");
    CheckBox("UseKey", "Sign with key (/key):");
    Text("Key", "")
        .Hint(
            "(Specify a Key File name or a Key Source. If specifying a Key Source use the format "
            "@SourceName.)")
        .EnabledWhen("UseKey");

    Heading("Directive overrides");
    AddOverride("OverrideImageBase", "Override image base (/base)", "ImageBase");
    AddOverride("OverrideFileAlignment", "Override alignment (/alignment)", "FileAlignment");
    AddOverride("OverrideImageFlags", "Override image flags (/flags)", "ImageFlags");
    AddOverride("OverrideImageSubsystem", "Override image subsytem (/subsystem)", "ImageSubsystem");
  }

 private:
  void AddOverride(const char* use, const char* label, const char* number) {
    CheckBox(use, label);
    Number(number, "")
        .Range(std::numeric_limits<int>::min(), std::numeric_limits<int>::max())
        .EnabledWhen(use);
  }

  QString FLastFile;  // that was added
};

// Resources.

constexpr char ResourceFiles[] =
    "Compatible Files (*.txt *.resources *.resx)|*.txt;*.resources;*.resx|All Files|*.*";

class TResGenFrame : public TDotNetToolBaseFrame {
 public:
  TResGenFrame() : TDotNetToolBaseFrame("Resources") {
    Heading("Resources");
    Text("WorkingDirectory", "Working directory").Button(SelectFolder());
    Text("OutputFile", "Output file")
        .Hint("Ignored if using multiple input files")
        .Button(SaveFile("Resources (*.resources)|*.resources|ResX Files (*.resx)|*.resx|"
                         "Text Files (*.txt)|*.txt|All Files (*.*)|*.*"));
    Text("TypeAssemblyFileName", "Type assembly").Button(OpenFile("Assemblies|*.dll;*.exe|All Files|*.*"));
    CheckBox("CreateClassFile", "Create a strongly-typed resource class file").OnChange([this] {
      if (GetText("ClassLanguage").isEmpty()) SetValue("ClassLanguage", u"C#"_s);
    });
    DropDown("ClassLanguage", "Language").Choices({"C#", "VisualBasic"}).EnabledWhen("CreateClassFile");
    CheckBox("IsPublicClass", "Public Class").EnabledWhen("CreateClassFile");
    Text("Namespace", "Namespace").EnabledWhen("CreateClassFile");
    Text("StrongClassName", "Class").EnabledWhen("CreateClassFile");
    Text("ClassFileName", "File").Button(SaveFile(ResourceFiles)).EnabledWhen("CreateClassFile");
  }
};

class TResGenInputFrame : public TPropertyPage {
 public:
  TResGenInputFrame() : TPropertyPage("Input Files") {
    Heading("Input files");
    Note("Multiple input file support only available when using SDK versions above 2.0.");
    Entry("InputFiles", "Input file").Button(OpenFile(ResourceFiles));
    List("InputFiles", "Input files").Add("Add...", OpenFiles(ResourceFiles));
    Button("Clear", [this] { SetValue("InputFiles", QString()); });
  }

  // What was typed without being added counts as well.
  void WriteActionData(TKQAction& action) override {
    if (const QString typed = GetText("NewInputFiles"); !typed.isEmpty()) {
      TStringList files = TStringList::FromText(GetText("InputFiles"));
      files.push_back(typed);
      SetValue("InputFiles", files.GetText());
      SetValue("NewInputFiles", QString());
    }
    TPropertyPage::WriteActionData(action);
  }
};

class TDotNetComRefFrame : public TPropertyPage {
 public:
  TDotNetComRefFrame() : TPropertyPage("Options") {
    Text("ProjectFile", "Project file").Button(SelectProject);
    Text("ReferenceName", "Reference name")
        .Hint("should be as it appears in the references section in Visual Studio");
    Text("ProgID", "ProgID").Hint("should be in the format Typlib.ClassName - e.g. Word.Document");
  }

 private:
  // The kind of project that is there already stands first.
  static std::optional<QString> SelectProject(const TPropertyPage& page, const QString& text) {
    QStringList filters = {u"C# Project Files (*.csproj)|*.csproj"_s,
                           u"VB.NET Project Files (*.vbproj)|*.vbproj"_s,
                           u"J# Project Files (*.vjsproj)|*.vjsproj"_s};
    const QString extension = LowerLetters(ExtractFileExt(text));
    if (!extension.isEmpty())
      std::ranges::stable_partition(filters,
                                    [&](const QString& filter) { return filter.endsWith(extension); });
    return OpenFile(filters.join(u'|').toUtf8(), "Select Project File")(page, text);
  }
};

}  // namespace

void RegisterSDKTools() {
  RegisterTool<TSNGenerateKeyPair, TSNGenerateKeyPairFrame>();
  RegisterTool<TSNVerifyAssembly, TSNVerifySNFrame>();
  RegisterTool<TSNInstallKeyPair, TSNInstallKeyPairFrame>();
  RegisterTool<TSNExtractPublicKey, TSNExtractKeyFrame>();
  RegisterTool<TSNResignAssembly, TSNResignFrame>();
  RegisterTool<TSNGenericSN, TSNGenericFrame>();
  RegisterTool<TKQMageAction, TKQMageActionFrame, TKQMageModeFrame>();
  RegisterTool<TALGenericAL, TALGenericFrame>();
  RegisterTool<TTLBExportAction, TTLBExportFrame>();
  RegisterTool<TTLBImportAction, TTLBImportFrame, TTLBImportSNFrame, TTLBImportReferencesFrame,
               TTLBImpLoggingFrame>();
  RegisterTool<TKQNGen20InstallAction, TNGen20AssemblyFrame, TNGen20InstallOptionsFrame>();
  RegisterTool<TKQNGen20UninstallAction, TNGen20AssemblyFrame, TNGen20OptionsFrame>();
  RegisterTool<TKQNGen20UpdateAction, TNGen20UpdateFrame>();
  RegisterTool<TKQMSILAssemblerAction, TMSILAssemblerFrame>();
  RegisterTool<TKQResGenAction, TResGenFrame, TResGenInputFrame>();
  RegisterTool<TKQDotNetComReferenceFixAction, TDotNetComRefFrame>();
}

}  // namespace Tarvo
