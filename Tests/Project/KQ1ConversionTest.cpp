// Projects of the first generation.
#include "Project/ApplicationInstance.h"
#include "RunActions.h"
#include "Support.h"

namespace Tarvo {
namespace {

using testing::Contains;
using testing::Not;

QString OldProject(const QString& content) {
  return u"<?xml version=\"1.0\"?><tarvo:TRXML xmlns:tarvo=\"urn:x\">"_s + content + u"</tarvo:TRXML>"_s;
}

QString OldProperty(const QString& name, const QString& value) {
  return u"<tarvo:Property tarvo:PropertyName=\""_s + name + u"\" tarvo:PropertyType=\"String\">"_s + value +
         u"</tarvo:Property>"_s;
}

QString OldList(const QString& newValue) {
  return u"<tarvo:Object Class=\"TBuildAction\"><tarvo:Object Class=\"TSetVariableAction\">"_s +
         OldProperty(u"VariableName"_s, u"V"_s) + OldProperty(u"NewValue"_s, newValue) +
         u"</tarvo:Object></tarvo:Object>"_s;
}

const QString Variable = u"<tarvo:projectvariable name=\"V\" defaultvalue=\"\"/>"_s;

TEST(KQ1Project, RunsOnceItIsConverted) {
  int omissions = 0;
  SetOmissionProc([&](const TOmission&, bool&) { ++omissions; });
  const auto run = [](const QString& lists) {
    return RunProject({}, TKQApplication::ConvertKQ1Project(OldProject(lists + Variable)), u".orp"_s);
  };
  EXPECT_THAT(run(OldList(u"ä"_s)), Contains(u"  Information: Variable V set to: ä"_s));
  const auto both = run(OldList(u"%NoSuch%"_s) + OldList(u"<![CDATA[<€>]]>"_s) + OldList(u"third"_s));
  EXPECT_THAT(both, Contains(u"      Information: Variable V set to: <€>"_s));
  EXPECT_THAT(both,
              Not(Contains(testing::Truly([](const QString& line) { return line.contains(u"third"); }))));
  SetOmissionProc({});
  EXPECT_EQ(omissions, 0);
}

TEST(KQ1Project, GetsCurrentNames) {
  const QString text = TKQApplication::ConvertKQ1Project(
      OldProject(OldList(u"SetRunTitle ExpandExpression(\"a\")"_s) +
                 u"<tarvo:Object Class=\"TTRDotNetBuildAction\"/>"_s +
                 u"<tarvo:projectvariable name=\"A\" defaultvalue=\"x\" makeenv=\"0\"/>"_s + Variable));
  TXMLDocument document;
  ASSERT_TRUE(document.LoadFromText(text));
  const auto value = [&](const QString& path) { return document.SelectNode(path).GetText(); };
  EXPECT_EQ(value(u"//Property[@name='NewValue']"_s), u"Action.SetLogTitle Action.ExpandExpression(\"a\")"_s);
  EXPECT_EQ(value(u"//Object[@XMLID='999994']/Property[@name='MakeEnv']"_s), u"False"_s);
  EXPECT_EQ(value(u"//Object[@XMLID='999993']/Property[@name='MakeEnv']"_s), u"True"_s);
}

TEST(KQ1Project, HasToBeOne) {
  EXPECT_EQ(MessageOf([] { TKQApplication::ConvertKQ1Project(u"<TRXML/>"_s); }),
            u"Not a kelquin 1 project file"_s);
  EXPECT_EQ(TKQApplication::ConvertKQ1Project(OldProject(Variable)), QString());
  EXPECT_EQ(TKQApplication::ConvertKQ1Project(OldProject(u"<"_s)), QString());
}

}  // namespace
}  // namespace Tarvo
