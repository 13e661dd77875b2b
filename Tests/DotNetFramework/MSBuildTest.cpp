#include "DotNetFramework/Tools.h"
#include "PlugIns/DotNetFramework/MSBuildAction.h"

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

}  // namespace
}  // namespace Tarvo
