#include "PlugIns/DotNetFramework/Compilers/JSharpCompilerAction.h"

#include "PlugIns/DotNetFramework/Compilers/CompilerPages.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQJSharpCompilerAction::Describe(TClass<TKQJSharpCompilerAction, TKQCustomJSharpCompilerAction>& c) {
  using T = TKQJSharpCompilerAction;
  c.StoredAs("action.dotnet.jsharp").Title("Microsoft J# Compiler").Help("Compiles J# source files.");
  c.HelpPage("Plugins\\JSharpCompiler.html", 2550);
  DescribeOptions(c);
  c.Property("WarningLevel", &T::WarningLevel);
  c.Property("CodePage", &T::CodePage);
  c.Property("SecureScoping", &T::SecureScoping);
  c.Property("JCPA", &T::JCPA);
  c.Property("DisableLangExt", &T::DisableLangExt);
}

void TKQCustomJSharpCompilerAction::ResetOptions() {
  TKQManagedCompilerAction::ResetOptions();
  static_cast<TJSharpOptions&>(*this) = {};
}

void TKQCustomJSharpCompilerAction::GenerateResponseFile(TStringList& lines) const {
  lines.push_back(u"/warn:"_s + QString::number(int(WarningLevel)));
  AddSwitches(lines, {{SecureScoping, u"/securescoping"_s}, {DisableLangExt, u"/x"_s}});
  if (!JCPA.empty()) {
    const QString path = GetProjectFolder() + u"jcpa.rsp"_s;
    SaveLines(path, JCPA, u"Could not create the jcpa file: "_s);
    lines.push_back(u"/jcpa:@\""_s + path + u'"');
  }
  AddIfSet(lines, u"/lib:"_s, ToHostPath(ExpandOrFail(u"Library Locations"_s, LibLocations)));
  AddFiles(lines, u"/win32res:"_s, ExpandFiles(u"Win32 Resources"_s, Win32Resources));
  TKQManagedCompilerAction::GenerateResponseFile(lines);
}

// Pages

namespace {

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

void RegisterJSharpCompiler() {
  RegisterTool<TKQJSharpCompilerAction, TJSharpCompilerMainFrame, TJSharpCompilerDebuggingFrame,
               TJSharpCompilerAssembliesFrame, TJSharpCompilerOptionsFrame, TJSharpCompilerResourcesFrame>();
}

}  // namespace Tarvo
