// Projects of older versions, and what becomes of them.
#include "Actions/Base.h"
#include "Project/Target.h"
#include "Serialization/ProjectFormats.h"
#include "Serialization/ProjectUpgrade.h"
#include "Serialization/TestProject.h"
#include "Support.h"
#include "Utils/Objects/Rtti.h"
#include "Variables/Variable.h"

namespace Tarvo {
namespace {

// An action of any type. Where a class is registered for the type, that one is used instead.
class TTestAction : public TKQAction, public ISerializeAs {
 public:
  static void Describe(TClass<TTestAction, TKQAction>& c) {
    c.StoredAs("test.action");
    c.Property("ActionListID", &TTestAction::ActionListID);
  }
  void CreateEx(const std::shared_ptr<TSerializableObject>&, const QString& name) override {
    if (name != u"TTestAction") Type = name;  // as the older XML calls it
  }
  QString GetSerializeAs() const override { return Type; }

  QString Type = u"test.action"_s, ActionListID;

 protected:
  bool Execute() override { return true; }
};

// "name(children)" for an object and all below it.
QString Outline(const TSerializableObject& object) {
  const auto* list = dynamic_cast<const ITarget*>(&object);
  QString text = list ? list->GetListName() : GetSerializeName(object);
  const QString id = GetPropAsString(object, object.GetClass().FindProperty(u"ActionListID"));
  const QString enabled = GetPropAsString(object, object.GetClass().FindProperty(u"Enabled"));
  if (!id.isEmpty()) text += u'[' + id + (enabled == u"True" ? u"]"_s : u", disabled]"_s);
  QStringList children;
  object.GetChildren([&](TSerializableObject& child) { children.append(Outline(child)); });
  return children.isEmpty() ? text : text + u'(' + children.join(u' ') + u')';
}

class Upgrade : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    TSerializationRegistry::RegisterClasses<TTestProject, TTestAction>();
    for (const QString& name : {u"action.try"_s, u"action.catch"_s, u"action.end"_s,
                                u"action.target.execute"_s, u"action.build.stop"_s})
      if (!TSerializationRegistry::FindClass(name).ClassType)
        TSerializationRegistry::RegisterProxy(ClassOf<TTestAction>(), name, {});
  }

  static std::shared_ptr<IKQProject> Load(const QString& extension, const QString& projectClass,
                                          const QString& objects) {
    QBuffer stream;
    stream.setData((u"<TRXML><Object XMLID=\"{0}\" Class=\""_s + projectClass + u"\">"_s + objects +
                    u"</Object></TRXML>"_s)
                       .toUtf8());
    stream.open(QIODevice::ReadOnly);
    return TProjectReaderFactory::CreateReader(u"a"_s + extension)->LoadFromStream(stream);
  }
  static QString List(const QString& name, const QString& actions) {
    return u"<Object Class=\"TTarget\" XMLID=\""_s + name + u"\"><Property name=\"Name\" type=\"string\">"_s +
           name + u"</Property><Property name=\"TargetID\" type=\"string\">ID of "_s + name +
           u"</Property><Object Class=\"TKQAction\">"_s + actions + u"</Object></Object>"_s;
  }
  static QString Lists(const QString& extension, const QString& objects) {
    QStringList lists;
    Load(extension, u"TKQProject"_s, objects)->GetChildren([&](TSerializableObject& child) {
      lists.append(Outline(child));
    });
    return lists.join(u'\n');
  }

  const QString Action = u"<Object Class=\"TTestAction\"/>"_s;
  const QString Disabled =
      u"<Object Class=\"TTestAction\"><Property name=\"Enabled\" type=\"Boolean\">false</Property></Object>"_s;
};

TEST_F(Upgrade, JoinsMainAndOnFailure) {
  const QString joined =
      u"Default(rootaction(action.try(action.target.execute[ID of Main]) "
      "action.catch(action.target.execute[ID of OnFailure%s] action.build.stop) action.end))\n%s"_s;
  const QString main = List(u"Main"_s, Action);
  const QString actions = u"(rootaction(test.action))"_s, both = u"Main%s\nOnFailure%s"_s;
  EXPECT_EQ(Lists(u".orp4"_s, main + List(u"OnFailure"_s, Action)),
            Format(joined, QString(), Format(both, actions, actions)));
  EXPECT_EQ(Lists(u".orp"_s, List(u"default"_s, {}) + main + List(u"OnFailure"_s, Disabled)),
            Format(joined, u", disabled"_s, u"Default_(rootaction)\n"_s + Format(both, actions, actions)));
  EXPECT_EQ(Lists(u".orp2"_s, main + List(u"OnFailure"_s, {})), u"Default"_s + actions);
  EXPECT_EQ(Lists(u".orp3"_s, main), u"Default"_s + actions);
  EXPECT_EQ(Lists(u".orp3"_s, List(u"Other"_s, Action)), u"Default(rootaction)\nOther"_s + actions);
}

TEST_F(Upgrade, RenamesWhatHasAnotherNameToday) {
  const QString variable =
      u"<Object Class=\"TKQVariable\"><Property name=\"BasicType\" type=\"TBasicType\">btInteger</Property>"
      "<Property name=\"VariableType\" type=\"TKQVariableType\">vtSystem</Property></Object>"_s;
  for (const QString& extension : {u".orp"_s, u".orp2"_s, u".orp3"_s}) {
    const auto project = Load(extension, u"TTestProject"_s, variable);
    const auto read =
        std::dynamic_pointer_cast<TVariable>(static_cast<TTestProject&>(*project).Children.at(0));
    EXPECT_EQ(read->GetVariableScope(), TVariableScope::vtSystem);
    EXPECT_EQ(read->GetVariableType(), TVariableType::btInteger);
  }
}

TEST_F(Upgrade, MakesObjectsOfGlobalScripts) {
  TXMLDocument document = LoadXML(
      uR"(<TRXML><Object Class="TKQProject">
      <Property name="GlobalJScript" type="string"><![CDATA[a &lt; b]]></Property>
      <Property name="GlobalVBScript" type="string"/>
    </Object></TRXML>)"_s);
  UpgradeDocument(document, TProjectFileVersion::or3);
  EXPECT_TRUE(document.SelectNode(u"//Property[@name='GlobalJScript']"_s));
  UpgradeDocument(document, TProjectFileVersion::or2);
  const TXMLNode project = document.GetElement().GetElement();
  ASSERT_EQ(project.GetElements().size(), 1u);
  const TXMLNode script = project.GetElement();
  EXPECT_EQ(script.GetAttribute(u"Class"), u"TKQProjectGlobalScript"_s);
  EXPECT_EQ(script.SelectNode(u"Property[@name='Script']"_s).GetText(), u"a &lt; b"_s);
  EXPECT_EQ(script.SelectNode(u"Property[@name='ScriptLanguage']"_s).GetText(), u"JavaScript"_s);
}

// Exports have the extension of no version, and would pass for version 1.
TEST_F(Upgrade, LeavesExportsAsTheyAre) {
  const auto project = New<TTestProject>();
  const auto variable = New<TVariable>();
  variable->SetVariableType(TVariableType::btBoolean);
  variable->SetVariableScope(TVariableScope::vtSystem);
  project->Children = {variable};
  for (const QString& name : {u"Main"_s, u"OnFailure"_s}) {
    const auto list = New<TTarget>();
    list->SetListName(name);
    project->Children.push_back(list);
  }
  QBuffer stream;
  stream.open(QIODevice::ReadWrite);
  TProjectWriterFactory::CreateWriter(u"a.trxml"_s)
      ->WriteToStream(*project, stream, TTextEncoding::Utf16LE, false);
  stream.seek(0);
  const auto read = std::dynamic_pointer_cast<TTestProject>(
      TProjectReaderFactory::CreateReader(u"a.trxml"_s)->LoadFromStream(stream));
  ASSERT_EQ(read->Children.size(), 3u);
  const auto readVariable = std::dynamic_pointer_cast<TVariable>(read->Children[0]);
  EXPECT_EQ(readVariable->GetVariableType(), TVariableType::btBoolean);
  EXPECT_EQ(readVariable->GetVariableScope(), TVariableScope::vtSystem);
}

}  // namespace
}  // namespace Tarvo
