#include <QFileInfo>

#include "PlugIns/DotNetFramework/BasePages.h"
#include "PlugIns/DotNetFramework/MSBuildAction.h"
#include "PlugIns/DotNetFramework/MSBuildProjectInfo.h"

namespace Tarvo {

using enum TMSBuildVersion;

namespace {

// Offers the properties of the project, of which the other page tells it.
class TMSBuildPropertyFrame : public TPropertyPage {
 public:
  TMSBuildPropertyFrame() : TPropertyPage("Project Properties") {
    Heading("Project properties to set");
    Grid("Properties").Titles("Property", "Value").UniqueNames();
    Value("Selected");
    FProjectProperties = &ListBox("Selected", "Properties Defined In The Project")
                              .Hint("(Double-click a property to add it to the \"Properties to Set\" list)")
                              .EnabledWhen([this] { return !FProjectProperties->GetData().Choices.empty(); })
                              .OnPress([this] { AddSelected(); });
    CheckBox("DesignTimeShowAllProperties", "Show imported properties");
  }

  void SetPropertyList(const TStringList& propsFromProject, const TStringList& allProperties) {
    FPropsFromProject = propsFromProject;
    FAllProperties = allProperties;
    SetValue("Selected", QString());  // the page follows
  }

 protected:
  void Update() override {
    const TStringList set = TStringList::FromText(GetText("Properties"));
    TStringList names;
    for (const QString& name : IsChecked("DesignTimeShowAllProperties") ? FAllProperties : FPropsFromProject)
      if (!set.ContainsName(name)) names.push_back(name);
    names.Sort();
    FProjectProperties->SetNames(names);
  }

 private:
  void AddSelected() {
    const QString name = GetText("Selected");
    if (name.isEmpty()) return;
    TStringList set = TStringList::FromText(GetText("Properties"));
    set.push_back(name + u'=');
    SetValue("Properties", set.GetText());
    SetValue("Selected", QString());
  }

  TPageControl* FProjectProperties;
  TStringList FPropsFromProject, FAllProperties;
};

class TMSBuildProjectFrame : public TPropertyPage {
 public:
  TMSBuildProjectFrame() : TPropertyPage("MS Build") {
    const auto hasNodes = [this] { return GetSelectedVersion() >= v35; };
    const auto reload = [this] { ReloadProjectFile(); };
    Value<TMSBuildAction>(
        "MSBuildVersion", [](const TMSBuildAction& action) { return qint32(action.GetUsedVersion()); },
        [](TMSBuildAction& action, const TVariant& version) {
          action.SetMSBuildVersion(TMSBuildVersion(version.ToInteger()));
        });
    DropDown("MSBuildVersion", "MSBuild version")
        .Choices({"v2.0", "v3.0", "v3.5", "v4.0", "v12.0", "v14.0", "v15.0", "v16.0", "v17.0", "v18.0"})
        .Hint("Note : for versions < 12, the version should match the framework version.")
        .OnChange(reload);
    Value<TMSBuildAction>(
        "Use64Bit",
        [](const TMSBuildAction& action) {
          return action.GetArchitecture() == TKQDotNetArchitectureVer::ta64;
        },
        [](TMSBuildAction& action, const TVariant& isSet) {
          action.SetArchitecture(isSet.ToBoolean() ? TKQDotNetArchitectureVer::ta64
                                                   : TKQDotNetArchitectureVer::ta32);
        });
    CheckBox("Use64Bit", "Use 64-bit MSBuild");
    Text("BuildFile", "Project file")
        .Button(OpenFile(
            "MSBuild Files (*.*proj, *.sln)|*.*proj;*.sln|Project Files (*.proj; *.csproj; *.vbproj; "
            "*.vjsproj; *.wdproj, *.vcxproj)|*.proj;*.csproj;*.vbproj;*.vjsproj;*.wdproj;*.vcxproj|"
            "Solution Files (*.sln)|*.sln|Text Files (*.txt)|*.txt|All files|*.*"))
        .OnChange(reload);
    FTargets = &ComboBox("Targets", "Targets").Hint("(Separate multiple targets with semi-colons)");
    CheckBox("DesignTimeShowAllTargets", "Show imported targets").OnChange(reload);
    Heading("Log Options");
    DropDown("LogLevel", "Logging level:").Choices({"Quiet", "Minimal", "Normal", "Detailed", "Diagnostic"});
    CheckBox("NoLogo", "Suppress display of logo banner");
    CheckBox("StructuredLogging", "Structured log output");
    Heading("Other options");
    DropDown("MaxCPUCount", "Max CPUs:")
        .Choices({{"All Available", 0},
                  {"1", 1},
                  {"2", 2},
                  {"3", 3},
                  {"4", 4},
                  {"5", 5},
                  {"6", 6},
                  {"7", 7},
                  {"8", 8},
                  {"9", 9},
                  {"10", 10}})
        .EnabledWhen(hasNodes);
    CheckBox("DisableNodeReuse", "Disable node resuse").EnabledWhen(hasNodes);
  }

 protected:
  void AfterRead() override { ReloadProjectFile(); }

 private:
  TMSBuildVersion GetSelectedVersion() const {
    return TMSBuildVersion(GetValue("MSBuildVersion").ToInteger());
  }

  // A project that does not open leaves the names as they are.
  void ReloadProjectFile() try {
    QString path = GetExpander()->ExpandStringWithDefaultValues(GetText("BuildFile"), false);
    path = ToFullPath(path.isEmpty() ? GetText("BuildFile") : path);
    if (!QFileInfo(path).isFile() || ExtractFileExt(path) == u".sln") return;
    // Later versions have no framework of their own.
    const QString version = TMSBuildLocator::GetMSBuildVersionName(std::min(GetSelectedVersion(), v4));
    const TMSBuildProjectInfo project(version, path);
    FTargets->SetNames(project.GetTargetNames(IsChecked("DesignTimeShowAllTargets")));
    for (auto* const page : GetPages<TMSBuildPropertyFrame>())
      page->SetPropertyList(project.GetPropertyNames(false), project.GetPropertyNames(true));
  } catch (const EException&) {
  }

  TPageControl* FTargets;
};

}  // namespace

void RegisterMSBuild() { RegisterTool<TMSBuildAction, TMSBuildProjectFrame, TMSBuildPropertyFrame>(); }

}  // namespace Tarvo
