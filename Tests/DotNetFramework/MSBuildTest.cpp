#include "Actions/Root.h"
#include "CompiledAssembly.h"
#include "DotNetFramework/Tools.h"
#include "PageOwner.h"
#include "PlugIns/DotNetFramework/MSBuildAction.h"
#include "Project/ApplicationInstance.h"

namespace Tarvo {
namespace {

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

class MSBuild : public TDotNetTest {
 protected:
  std::vector<QString> Run(QStringList properties) const {
    return RunActions(
        {}, ActionText(u"action.msbuild.execute"_s, properties << Quoted(u"buildfile"_s, File(u"a.proj"_s))));
  }
};

TEST_F(MSBuild, PassesValuesWhole) {
  StandIn(u"MSBuild.exe"_s, "echo '    2 Warning(s)'; echo '    1 Error(s)'");
  Write(u"a.proj"_s, "<Project/>");
  qputenv("MSBuild17Path", File(u"4.5"_s).toUtf8());
  const auto log =
      Run({u"msbuildversion = v17"_s, u"structuredlogging = false"_s,
           u"properties = \"OutDir\\=/t/out/\" +\n\"L\\=a;b\""_s, u"targets = \"Clean;Build\""_s});
  qunsetenv("MSBuild17Path");
  const QString parameters =
      u"Parameters: /v:normal /nr:false /p:OutDir=\"/t/out/\" /p:L=\"a;b\" /nologo /target:\"Clean\";\"Build\" /m \""_s +
      File(u"a.proj"_s) + u'"';
  EXPECT_TRUE(std::ranges::any_of(log, [&](const QString& line) { return line.endsWith(parameters); }));
  EXPECT_THAT(GetArguments(u"MSBuild.exe"_s),
              ElementsAre(u"/v:normal"_s, u"/nr:false"_s, u"/p:OutDir=/t/out/"_s, u"/p:L=\"a;b\""_s,
                          u"/nologo"_s, u"/target:Clean;Build"_s, u"/m"_s, File(u"a.proj"_s)));
  EXPECT_EQ(QuoteMSBuildArg(u"'C:\\a \"b\"\\'"_s), u"\"C:\\a \\\"b\\\"\\\\\""_s);
}

TEST_F(MSBuild, ShowsWhatTheLoggerTells) {
  Write(u"a.proj"_s,
        "<Project xmlns=\"http://schemas.microsoft.com/developer/msbuild/2003\"><Target Name=\"Build\">"
        "<Message Text=\"$(V)\"/><Warning Text=\"careful\"/><Error Text=\"bad thing\"/></Target></Project>");
  const auto log = Run({u"msbuildversion = v4"_s, u"properties = \"V\\=a;b\""_s});
  const auto count = [&](const QString& kind, const QString& text) {
    return std::ranges::count_if(
        log, [&](const QString& line) { return line.contains(kind) && line.endsWith(text); });
  };
  EXPECT_EQ(count(u"Information: "_s, u"a;b"_s), 2);  // as a property, and from the target
  EXPECT_EQ(count(u"Warning: "_s, u"careful"_s), 1);
  EXPECT_EQ(count(u"Error: "_s, u"bad thing"_s), 1);
  EXPECT_EQ(log.back(), u"The run has failed."_s);
}

TEST_F(MSBuild, OffersWhatTheProjectDefines) {
  if (const QString reason = WhyThereIsNoDotNet(); !reason.isEmpty()) GTEST_SKIP() << reason.toStdString();
  const QByteArray start = "<Project xmlns=\"http://schemas.microsoft.com/developer/msbuild/2003\">";
  Write(u"common.targets"_s, start +
                                 "<PropertyGroup><Common>1</Common></PropertyGroup><Target Name=\"Clean\"/>"
                                 "</Project>");
  Write(u"a.proj"_s, start +
                         "<PropertyGroup><OutDir>out</OutDir><Mode>Debug</Mode></PropertyGroup>"
                         "<Import Project=\"common.targets\"/><Target Name=\"Build\"/></Project>");
  const auto getPage = [](size_t index) {
    return std::dynamic_pointer_cast<TPropertyPage>(
        ActionService().GetPropertyPageClasses(ClassOf<TMSBuildAction>())[index]());
  };
  const auto project = getPage(0), properties = getPage(1);
  const auto find = [](const TPropertyPage& page, QStringView name) -> const TPageControl& {
    return *std::ranges::find(page.GetControls(), name,
                              [](const TPageControl& control) { return control.GetData().Name; });
  };
  const auto offered = [&](const TPropertyPage& page, QStringView name) {
    TStringList names;
    for (const TPageChoice& choice : find(page, name).GetData().Choices) names.push_back(choice.Text);
    return names.Join(u" ");
  };
  const auto instance = NewApplicationInstance();
  instance->NewProject();
  const auto list = instance->GetProject()->GetRootProject()->GetActionLists().GetStartActionList();
  instance->GetProject()->GetVariables()->AddVariable({.Name = u"Folder"_s, .DefaultValue = File({})});
  const auto action = New<TMSBuildAction>();
  action->SetParent(list->GetRootAction());
  const TPageOwner owner({project.get(), properties.get()}, *action);
  EXPECT_EQ(project->GetValue("MSBuildVersion"), TVariant(int(TMSBuildVersion::v4)));
  project->Change(find(*project, u"BuildFile"), u"%Folder%/a.proj"_s);
  EXPECT_EQ(offered(*project, u"Targets"), u"Build"_s);
  EXPECT_EQ(offered(*properties, u"Selected"), u"Mode OutDir"_s);

  project->Change(find(*project, u"DesignTimeShowAllTargets"), true);
  EXPECT_THAT(offered(*project, u"Targets"), testing::AnyOf(u"Build Clean"_s, u"Clean Build"_s));
  properties->Change(find(*properties, u"DesignTimeShowAllProperties"), true);
  properties->Change(find(*properties, u"Selected"), u"Mode"_s);
  properties->Press(find(*properties, u"Selected"));
  EXPECT_EQ(offered(*properties, u"Selected"), u"Common OutDir"_s);
  EXPECT_EQ(properties->GetText("Properties"), u"Mode=\r\n"_s);

  Write(u"b.proj"_s, "no project");
  project->Change(find(*project, u"BuildFile"), u"%Folder%/b.proj"_s);
  EXPECT_EQ(offered(*properties, u"Selected"), u"Common OutDir"_s);
}

}  // namespace
}  // namespace Tarvo
