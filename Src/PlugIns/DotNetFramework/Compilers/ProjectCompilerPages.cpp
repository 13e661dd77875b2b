#include "PlugIns/DotNetFramework/BasePages.h"
#include "PlugIns/DotNetFramework/Compilers/CompilerPages.h"
#include "PlugIns/DotNetFramework/Compilers/ProjectCompilerActions.h"
#include "PlugIns/DotNetFramework/Compilers/ProjectFile.h"

namespace Tarvo {

namespace {

class TProjectCompilerFrame : public TDotNetToolBaseFrame {
 public:
  TProjectCompilerFrame() : TProjectCompilerFrame("C# Project") {}

 protected:
  explicit TProjectCompilerFrame(const char* name, bool hasSDKPath = true) : TDotNetToolBaseFrame(name) {
    const auto load = [this] { LoadConfigurations(); };
    const auto selectProject = [](const TPropertyPage& page, const QString& text) {
      return OpenFile(page.GetEdited<TKQManagedCompilerAction>().GetProjectFilter().toUtf8())(page, text);
    };
    Heading("Project file");
    Text("ProjectFile", "Project file")
        .Hint("(Use the MSBuild action for Visual Studio 2005/.NET Framework 2.0 and newer.)")
        .Button(selectProject)
        .OnChange(load);
    FConfigurations = &ComboBox("ConfigName", "Configuration");
    Button("Reload", load);
    Text("LibLocations", "Assembly search paths")
        .Button(EditPath(
            {.Caption = u"Assembly Search Paths"_s, .Title = u"Add Search Path"_s, .Separator = u','}));
    Heading("Compact framework");
    Text("CFResGen", "Compact framework resource compiler")
        .Button(OpenFile("CF ResGen Compiler(CFResGen.exe)|CFResGen.exe"));
    if (hasSDKPath)
      Text("SDKPath", "Compact framework path").Button(SelectFolder("Select Compact Framework SDK Path"));
  }

  void AfterRead() override {
    TDotNetToolBaseFrame::AfterRead();
    LoadConfigurations();
  }

 private:
  // What the user has typed stays, since it may have variables.
  void LoadConfigurations() {
    const QString file = GetExpander()->ExpandStringWithDefaultValues(GetText("ProjectFile"), false);
    const QString language = GetEdited<TKQManagedCompilerAction>().GetCompilerTypeInProjectFile(file);
    FConfigurations->SetNames(file.isEmpty() ? TStringList() : LoadConfigListFromProject(file, language));
  }

  TPageControl* FConfigurations;
};

class TVBProjPropertyPage : public TProjectCompilerFrame {
 public:
  TVBProjPropertyPage() : TProjectCompilerFrame("VB.NET Project") {}
};

class TJSharpPropertyPage : public TProjectCompilerFrame {
 public:
  TJSharpPropertyPage() : TProjectCompilerFrame("J# Project", false) {}
};

class TCSharpBuilderPropertyPage : public TProjectCompilerFrame {
 public:
  TCSharpBuilderPropertyPage() : TProjectCompilerFrame("C# Builder Project") {}
};

}  // namespace

void RegisterProjectCompilers() {
  RegisterTool<TKQCSProjCompilerAction, TProjectCompilerFrame>();
  RegisterTool<TKQVBProjCompilerAction, TVBProjPropertyPage>(u"Visual Basic"_s);
  RegisterTool<TKQJSProjCompilerAction, TJSharpPropertyPage>();
  RegisterTool<TKQBorlandCSBuilderProjCompilerAction, TCSharpBuilderPropertyPage>();
}

}  // namespace Tarvo
