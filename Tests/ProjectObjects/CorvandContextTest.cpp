// What an integration server says of the build of a run.
#include <QTemporaryDir>

#include "ProjectObjects/CorvandContext.h"
#include "Scripting/ActiveScripting.h"
#include "Support.h"
#include "Utils/ReplaceFile.h"

namespace Tarvo {
namespace {

class CorvandContextFile : public testing::Test {
 protected:
  ~CorvandContextFile() override { CorvandContext()->Clear(); }
  bool Load(const QByteArray& content) {
    const QString path = Folder.filePath(u"context.xml"_s);
    ReplaceFile(path, content);
    return CorvandContext()->LoadFromFile(path);
  }
  bool LoadWhole() {
    return Load(
        "<context context-major-version='2' context-minor-version='3'><build><id>7</id>"
        "<build-number>x</build-number><version>5.1</version><has-new-changes>TRUE</has-new-changes>"
        "<started-at>2026-12-25 08:05:09</started-at><time-on-queue>12</time-on-queue>"
        "<started-by>ann</started-by><workspace-path>/w</workspace-path><configuration><slug>c1</slug>"
        "</configuration><changesets><changeset><repo-changeset-id>r1</repo-changeset-id><comment/>"
        "<commment><![CDATA[a < b]]></commment><created>2026-12-24 00:00:00</created>"
        "<branch><name>main</name></branch></changeset></changesets></build>"
        "<build-repositories><build-repository><name>R</name></build-repository></build-repositories>"
        "<agent-properties><agent-property>first<name>MyProp</name></agent-property>"
        "<agent-property>last<name>myprop</name><is-user-supplied>1</is-user-supplied></agent-property>"
        "</agent-properties><variables autoLoadVariables='true'>"
        "<variable name='V'>a@@SEMICOLON@@b!!@KQ@CRLF@!!@@DQ@@</variable></variables></context>");
  }
  const QTemporaryDir Folder;
};

TEST_F(CorvandContextFile, IsThereForScripts) {
  ASSERT_TRUE(LoadWhole());
  TTarvoActiveScriptingEngine script(u"VBScript"_s);
  const std::pair<QString, QString> cases[] = {
      {u"Corvand.IsRunningUnderCorvand"_s, u"True"_s},
      {u"Corvand.Build.ID & Corvand.Build.HasNewChnages"_s, u"7True"_s},
      {u"Corvand.Build.Version.DotNet.Major & Corvand.Build.Version.DotNet.Minor & "
       u"Corvand.Build.Version.DotNet.Build & Corvand.Build.Version.DotNet.Revision"_s,
       u"5100"_s},
      {u"Corvand.Build.timeonqueue & Corvand.Build.startedby & Corvand.Build.worlspacepath"_s, u"12ann/w"_s},
      {u"Year(Corvand.Build.StartedAt)"_s, u"2026"_s},
      {u"Corvand.Repos.Count & Corvand.Repos(0).RepoName"_s, u"1R"_s},
      {u"Corvand.Build.ChangeSets(0).Branch.BranchName"_s, u"main"_s},
      {u"Corvand.AgentProperties.MYPROP.IsUserSupplied"_s, u"True"_s},
      {u"Corvand.AgentProperties(\"MyProp\").Value"_s, u"lastmyprop1"_s},
      {u"Corvand.AgentProperties(0).PropertyName"_s, u"MyProp"_s}};
  for (const auto& [expression, value] : cases)
    EXPECT_EQ(script.Evaluate(expression).ToText(), value) << expression.toStdString();
  EXPECT_NE(MessageOf([&] { script.Evaluate(u"Corvand.Repos(1).URL"_s); }), QString());
  EXPECT_EQ(TKQCorvandContextVersion(u"1.2.3.4.5"_s).DotNet->Major, 0);
}

TEST_F(CorvandContextFile, TellsAllOfTheBuild) {
  ASSERT_TRUE(LoadWhole());
  const TKQCorvandContext& context = *CorvandContext();
  EXPECT_TRUE(context.GetIsRunningUnderCorvand());
  EXPECT_TRUE(context.GetAutoLoadVariables());
  EXPECT_EQ(context.GetVariables()->GetVariableByName(u"v"_s)->Value, u"a;b\r\n\""_s);
  EXPECT_EQ(context.GetBuild()->Configuration->Slug, u"c1"_s);
  EXPECT_EQ(context.GetBuild()->BuildNumber, -1);
  EXPECT_EQ(context.GetBuild()->ChangeSets->GetItems()[0]->Comment, u"a < b"_s);

  EXPECT_TRUE(Load("<context context-major-version='2'/>"));
  EXPECT_TRUE(context.GetIsRunningUnderCorvand());
  EXPECT_EQ(context.GetBuild(), nullptr);
  EXPECT_EQ(context.GetVariables()->GetCount(), 0);
}

TEST_F(CorvandContextFile, IsTakenWholeOrNotAtAll) {
  const TKQCorvandContext& context = *CorvandContext();
  ASSERT_TRUE(LoadWhole());
  EXPECT_FALSE(CorvandContext()->LoadFromFile(u"/no/such/file"_s));
  EXPECT_FALSE(Load("no XML"));
  EXPECT_EQ(MessageOf([&] { Load("<context context-major-version='2'><build/></context>"); }),
            u"'' is not a valid date and time"_s);
  EXPECT_EQ(MessageOf([&] {
              Load("<context context-major-version='2'><variables><variable/></variables></context>");
            }),
            u"name attribute missing from variable"_s);
  EXPECT_EQ(context.GetBuild()->ID, 7);

  EXPECT_FALSE(Load("<context context-major-version='3'><build/></context>"));
  EXPECT_EQ(context.GetErrors(), u"Expected Corvand Context version [2] but file is version [3]."_s);
  EXPECT_FALSE(context.GetIsRunningUnderCorvand());
  EXPECT_EQ(context.GetBuild(), nullptr);
  EXPECT_FALSE(Load("<context/>"));
  EXPECT_EQ(context.GetErrors(), u"Unknown contextVersion - possibly a corvand/kelquin version mismatch"_s);
}

}  // namespace
}  // namespace Tarvo
