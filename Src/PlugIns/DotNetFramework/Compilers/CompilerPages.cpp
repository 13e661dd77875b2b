#include "PlugIns/DotNetFramework/Compilers/CompilerPages.h"

#include "PlugIns/DotNetFramework/BasePages.h"
#include "PlugIns/DotNetFramework/Compilers/CSharpCompilerAction.h"
#include "PlugIns/DotNetFramework/Compilers/CompilerEditors.h"
#include "PlugIns/DotNetFramework/Compilers/JSharpCompilerAction.h"
#include "PlugIns/DotNetFramework/Compilers/VBDotNetCompilerAction.h"
#include "Utils/ForHosts/Unicode.h"

namespace Tarvo {

namespace {

constexpr char Win32Files[] = "Resource Files (*.res)|*.res|All Files (*.*)|*.*";

TTextEditor EditFiles(const char* caption, const char* title, QChar separator = u',',
                      const char* files = "*.*") {
  return EditPath({.Caption = QString::fromUtf8(caption),
                   .Title = QString::fromUtf8(title),
                   .FileSpec = QString::fromUtf8(files),
                   .Separator = separator,
                   .Options = TKQPathEditOptions::poSelectFile});
}

// What the pages of several languages have.

class TCompilerMainFrame : public TDotNetToolBaseFrame {
 protected:
  TCompilerMainFrame(const char* filesHint, const char* folderHint, const char* patternHint)
      : TDotNetToolBaseFrame("Files && Directories") {
    Heading("Files and directories");
    Text("ProjectDir", "Project directory").Button(SelectFolder("Select the working folder"));
    Text("Files", "Files to compile").Hint(filesHint).Button(EditFiles("Files to compile", "Files", u';'));
    Text("OutputFile", "Output file").Button(SaveFile());
    DropDown("Target", "Target").Choices({"Executable", "Library", "Module", "Windows Executable"});
    Heading("Search for files");
    Text("RecurseDir", "Sub-directory").Hint(folderHint);
    Text("RecurseFiles", "Files").Hint(patternHint);
  }
};

class TCompilerPage : public TPropertyPage {
 protected:
  using TPropertyPage::TPropertyPage;

  void DebugInformation() {
    DropDown("Debug", "Debug information").Choices({"Debug Off", "Full Debug", "Debug PDB Only"});
  }
  void WarningLevel() {
    DropDown("WarningLevel", "Warning level")
        .Choices({"0 - Turns off emission of all warning messages.", "1 - Displays severe warning messages.",
                  "2 - Displays level 1 warnings plus certain, less-severe warnings.",
                  "3 - Displays level 2 warnings plus certain, less-severe warnings",
                  "4 - Displays all level 3 warnings plus informational warnings."});
  }
  void Warnings() {
    CheckBox("WarnAsError", "Promote warnings to errors");
    Text("SupressWarnings", "Suppress warnings").Hint("Separate multiple warning numbers with a comma");
  }

  void Modules() {
    Text("Modules", "Add modules").Button(EditFiles("Modules to be part of the assembly", "Add Modules"));
  }
  void References() {
    Text("LibLocations", "Location of assemblies")
        .Button(EditPath({.Caption = u"Location of Assemblies"_s,
                          .Title = u"Add Assembly Locations"_s,
                          .Separator = u','}));
    Text("References", "References")
        .Button(EditFiles("Import metadata from files that contain assemblies", "Add References"));
  }

  void Options(const char* mainClassHint = "") {
    CheckBox("Optimize", "Optimize");
    Text("Defines", "Define preprocessor symbols")
        .Button(EditPath({.Caption = u"Define Preprocessor Symbols"_s,
                          .Title = u"Preprocessor Symbols"_s,
                          .IsFreeText = true}));
    Text("BaseAddress", "Base address").Hint("(decimal, hexadecimal, or octal number - if target is dll)");
    Text("MainClass", "Main class").Hint(mainClassHint);
    CheckBox("NoLogo", "Suppress compiler banner information");
    CheckBox("OutputInUTF8", "Display compiler output using UTF-8 encoding");
  }
  void CodePage() {
    Text("CodePage", "Code page").Button(ChooseCodePage());
    FCodePageName = &Note("");
  }
  void Update() override {
    if (!FCodePageName) return;
    const QString number = GetText("CodePage");
    FCodePageName->SetLabel(number.isEmpty() ? number : TUnicodeUtils::CodePageToString(number.toInt()));
  }

  void Resources() {
    Text("LinkResources", "Create links to a managed resources").Button(EditResourceList());
    Text("Resources", "Embed .NET Framework resources into the output file").Button(EditResourceList());
  }

 private:
  TPageControl* FCodePageName = nullptr;
};

// C#

class TCSharpCompilerMainFrame : public TCompilerMainFrame {
 public:
  TCSharpCompilerMainFrame() : TCompilerMainFrame("", "Optional - blank = All subdirectories", "eg. *.cs") {
    Heading("Documentation");
    Text("DocFile", "Documentation file").Button(SaveFile("XML Files (*.xml)|*.xml|All Files (*.*)|*.*"));
  }
};

class TCSharpCompilerDebuggingFrame : public TCompilerPage {
 public:
  TCSharpCompilerDebuggingFrame() : TCompilerPage("Debugging") {
    CheckBox("Checked", "Check integer arithmetic at run time");
    DebugInformation();
    CheckBox("FullPaths", "Specify the absolute path to the file in compiler output");
    WarningLevel();
    Warnings();
  }
};

class TCSharpCompilerAssembliesFrame : public TCompilerPage {
 public:
  TCSharpCompilerAssembliesFrame() : TCompilerPage("Assemblies") {
    CheckBox("NoSTDLib", "Do not import standard library (mscorlib.dll)");
    Modules();
    References();
  }
};

class TCSharpCompilerOptionsFrame : public TCompilerPage {
 public:
  TCSharpCompilerOptionsFrame() : TCompilerPage("Options") {
    DropDown("FileAlign", "File alignment").Choices({"Default", "512", "1024", "2048", "4096", "8192"});
    Options();
    CodePage();
    CheckBox("Incremental", "Enable incremental compilation");
    CheckBox("NoConfig", "Do not compile with the csc.rsp file (/noconfig)");
    CheckBox("CompileUnsafe", "Enable unsafe mode");
  }
};

class TCSharpCompilerResourcesFrame : public TCompilerPage {
 public:
  TCSharpCompilerResourcesFrame() : TCompilerPage("Resources") {
    Resources();
    Text("Icon", "Icons").Button(EditFiles("Insert ico file into output file", "Add Icons", u',', "*.ico"));
    Text("Win32Resources", "Win32 resources")
        .Button(EditFiles("Insert Resource Files into output file", "Resource Files", u',', "*.res"));
  }
};

// Visual Basic

class TVBDOTNETCompilerMainFrame : public TCompilerMainFrame {
 public:
  TVBDOTNETCompilerMainFrame()
      : TCompilerMainFrame("(eg. *.vb or MyFile.vb, separate multiple files with a semicolon)",
                           "Optional - eg. dir1\\dir2\\", "eg. *.vb") {
    CheckBox("TargetCF", "Target the .NET Compact Framework");
  }
};

class TVBDotNetCompilerAssembliesFrame : public TCompilerPage {
 public:
  TVBDotNetCompilerAssembliesFrame() : TCompilerPage("Assemblies") {
    Modules();
    References();
    Text("Imports", "Import namespaces")
        .Button(EditPath({.Caption = u"Edit Namespaces Import"_s,
                          .Title = u"Namespaces"_s,
                          .Separator = u',',
                          .IsFreeText = true}));
    Heading("Strong name");
    CheckBox("DelaySign", "Partially sign the assembly (/delaysign)");
    Text("KeyContainer", "Key container").Button(OpenFile());
    Text("KeyFile", "Key file").Button(OpenFile());
  }
};

class TVBDotNetDebuggingFrame : public TCompilerPage {
 public:
  TVBDotNetDebuggingFrame() : TCompilerPage("Debugging") {
    CheckBox("Quiet", "Prevent compiler from displaying code for syntax-related errors and warnings");
    DebugInformation();
    CheckBox("RemoveIntChecks", "Disable interger overflow checking");
    Warnings();
  }
};

class TVBDotNetCompilerOptionsFrame : public TCompilerPage {
 public:
  TVBDotNetCompilerOptionsFrame() : TCompilerPage("Options") {
    Options("(For compiling an .exe with more than one Sub Main procedure)");
    Text("SDKPath", "SDK path (location of mscorlib.dll and microsoft.visualbasic.dll)")
        .Button(SelectFolder("Select the SDK directory"));
    Text("RootNameSpace", "Root namespace");
    CheckBox("Verbose", "Output extra information during compilation");
  }
};

class TVBDotNetCompilerResourcesFrame : public TCompilerPage {
 public:
  TVBDotNetCompilerResourcesFrame() : TCompilerPage("Resources && Language") {
    Heading("Resources");
    Resources();
    Text("Icon", "Icon").Button(OpenFile("Icon Files (*.ico)|*.ico|All Files (*.*)|*.*"));
    Text("Win32Resources", "Win32 resources").Button(OpenFile(Win32Files));
    Heading("Language");
    CheckBox("OptionExplicit", "Require explicit declaration of variables");
    CheckBox("OptionStrict", "Enforce strict type sematics");
    DropDown("OptionCompare", "String comparison")
        .Choices({"Binary (default)", "Use Locale-specific text semantics"});
  }
};

// J#

class TJSharpCompilerMainFrame : public TCompilerMainFrame {
 public:
  TJSharpCompilerMainFrame()
      : TCompilerMainFrame("(eg. *.jsl or MyFile.jsl, separate multiple files with a semicolon)",
                           "Optional - eg. dir1\\dir2\\", "eg. *.jsl") {}
};

class TJSharpCompilerDebuggingFrame : public TCompilerPage {
 public:
  TJSharpCompilerDebuggingFrame() : TCompilerPage("Debugging") {
    DebugInformation();
    WarningLevel();
    Warnings();
  }
};

class TJSharpCompilerAssembliesFrame : public TCompilerPage {
 public:
  TJSharpCompilerAssembliesFrame() : TCompilerPage("Assemblies") {
    CheckBox("SecureScoping", "Make package-scoped members internal to the assembly");
    References();
  }
};

class TJSharpCompilerOptionsFrame : public TCompilerPage {
 public:
  TJSharpCompilerOptionsFrame() : TCompilerPage("Options") {
    Options();
    CodePage();
    CheckBox("DisableLangExt", "Disable language extensions");
    Grid("JCPA", "Namespaces of packages").Titles("Package", "Namespace");
  }
};

class TJSharpCompilerResourcesFrame : public TCompilerPage {
 public:
  TJSharpCompilerResourcesFrame() : TCompilerPage("Resources") {
    Resources();
    Text("Win32Resources", "Win32 resources").Button(OpenFile(Win32Files));
  }
};

}  // namespace

void RegisterCompilers() {
  RegisterTool<TKQCSharpCompilerAction, TCSharpCompilerMainFrame, TCSharpCompilerDebuggingFrame,
               TCSharpCompilerAssembliesFrame, TCSharpCompilerOptionsFrame, TCSharpCompilerResourcesFrame>();
  RegisterTool<TKQVBDotNetCompilerAction, TVBDOTNETCompilerMainFrame, TVBDotNetCompilerAssembliesFrame,
               TVBDotNetDebuggingFrame, TVBDotNetCompilerOptionsFrame, TVBDotNetCompilerResourcesFrame>(
      u"Visual Basic"_s);
  RegisterTool<TKQJSharpCompilerAction, TJSharpCompilerMainFrame, TJSharpCompilerDebuggingFrame,
               TJSharpCompilerAssembliesFrame, TJSharpCompilerOptionsFrame, TJSharpCompilerResourcesFrame>();
}

}  // namespace Tarvo
