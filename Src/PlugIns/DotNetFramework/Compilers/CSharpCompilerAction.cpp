#include "PlugIns/DotNetFramework/Compilers/CSharpCompilerAction.h"

#include "PlugIns/DotNetFramework/Compilers/CompilerPages.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQCSharpCompilerAction::Describe(TClass<TKQCSharpCompilerAction, TKQCustomCSharpCompilerAction>& c) {
  using T = TKQCSharpCompilerAction;
  c.StoredAs("action.donet.csharp").Title("Microsoft C# Compiler").Help("Compiles C# source files.");
  c.HelpPage("Plugins\\CSharpCompiler.html", 2510);
  DescribeOptions(c);
  c.Property("FileAlign", &T::FileAlign);
  c.Property("DocFile", &T::DocFile);
  c.Property("NoSTDLib", &T::NoSTDLib);
  c.Property("Checked", &T::Checked);
  c.Property("FullPaths", &T::FullPaths);
  c.Property("WarningLevel", &T::WarningLevel);
  c.Property("Icon", &T::Icon);
  c.Property("Incremental", &T::Incremental);
  c.Property("NoConfig", &T::NoConfig);
  c.Property("CompileUnsafe", &T::CompileUnsafe);
  c.Property("CodePage", &T::CodePage);
}

void TKQCustomCSharpCompilerAction::ResetOptions() {
  TKQManagedCompilerAction::ResetOptions();
  static_cast<TCSharpOptions&>(*this) = {};
}

// The compiler heeds these two only outside of the response file.
bool TKQCustomCSharpCompilerAction::GetCommandLine(TCommandLine& line) {
  AddSwitches(line, {{NoConfig, u"/noconfig"_s}, {NoSTDLib, u"/nostdlib"_s}});
  return TKQManagedCompilerAction::GetCommandLine(line);
}

void TKQCustomCSharpCompilerAction::GenerateResponseFile(TStringList& lines) const {
  if (FileAlign != TCSharpFileAlign::faDefault)
    lines.push_back(u"/filealign:"_s + QString::number(256 << int(FileAlign)));
  if (!Incremental) AddIfSet(lines, u"/doc:"_s, ExpandFile(u"Doc to XML File"_s, DocFile));
  AddSwitches(lines, {{Checked, u"/checked+"_s},
                      {!Checked, u"/checked-"_s},
                      {FullPaths, u"/fullpaths"_s},
                      {Incremental, u"/incremental+"_s},
                      {CompileUnsafe, u"/unsafe"_s}});
  lines.push_back(u"/warn:"_s + QString::number(int(WarningLevel)));
  AddIfSet(lines, u"/lib:"_s, ToHostPath(ExpandOrFail(u"Library Locations"_s, LibLocations)));
  AddFiles(lines, u"/win32icon:"_s, ExpandFiles(u"Icons"_s, Icon));
  AddFiles(lines, u"/win32res:"_s, ExpandFiles(u"Win32 Resources"_s, Win32Resources));
  TKQManagedCompilerAction::GenerateResponseFile(lines);
}

// Pages

namespace {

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

}  // namespace

void RegisterCSharpCompiler() {
  RegisterTool<TKQCSharpCompilerAction, TCSharpCompilerMainFrame, TCSharpCompilerDebuggingFrame,
               TCSharpCompilerAssembliesFrame, TCSharpCompilerOptionsFrame, TCSharpCompilerResourcesFrame>();
}

}  // namespace Tarvo
