// The two XML formats: how they are written to the letter, and what their readers make of other documents.
#include "Serialization/TestProject.h"
#include "Support.h"

namespace Tarvo {
namespace {

class TPart : public TSerializableObject {
 public:
  static void Describe(TClass<TPart, TSerializableObject>& c) {
    c.StoredAs("test.part").FormerClass("TOldPart");
    c.Property("Count", &TPart::Count).Default(0);
    c.Property("Flag", &TPart::Flag).Default(true);
    c.Property("Hint", &TPart::Hint).NotStored().Forced();
    c.Property("Lines", &TPart::Lines);
    c.Property("Owner", &TPart::Owner).NotStored();
    c.Property("Secret", &TPart::Secret).Encrypted();
    c.Property("Text", &TPart::Text).RenamedFrom("Caption");
    c.Property("Type", &TPart::Type).Default(TVariableType::btVariant);
  }
  void Loaded() override { IsLoaded = true; }

  int Count = 0;
  bool Flag = true, IsLoaded = false;
  QString Hint, Secret, Text;
  TStringList Lines;
  std::shared_ptr<TPart> Owner;
  TVariableType Type = TVariableType::btVariant;
};

class XMLFormats : public testing::Test {
 protected:
  static void SetUpTestSuite() { TSerializationRegistry::RegisterClasses<TTestProject, TPart>(); }

  static std::shared_ptr<TPart> MakePart() {
    const auto part = New<TPart>();
    part->SetObjectID(u"{1}"_s);
    part->Flag = false;
    part->Lines = {u"a"_s, u"b"_s};
    part->Text = u"x<y"_s;
    return part;
  }
};

TEST_F(XMLFormats, WriteElementsForProperties) {
  const auto part = MakePart();
  EXPECT_EQ(TXMLWriter::WriteRootObject(*part).GetElement().GetXML(2), QString(uR"(<orvane>
  <test.part>
    <flag>false</flag>
    <lines>
      <![CDATA[a
b
]]>
    </lines>
    <text>x&amp;lt;y</text>
  </test.part>
</orvane>)"_s)
                                                                           .replace(u'\n', u"\r\n"_s));
}

TEST_F(XMLFormats, WriteTheOlderDialect) {
  const auto part = MakePart();
  part->Hint = u"for copies"_s;
  part->Secret = u"a"_s;
  TTRXMLWriter writer;
  writer.WriteObject(*part);
  writer.WriteObject(*part);
  const TXMLNode root = writer.GetXMLDocument().GetElement();
  EXPECT_EQ(root.GetElements().size(), 2u);
  EXPECT_EQ(root.GetElement().GetXML(2),
            QString(uR"(<Object Class="TPart" XMLID="{1}">
  <Property name="Flag" type="Boolean">false</Property>
  <Property name="Hint" type="string" MultiValue="1">
    <![CDATA[for copies]]>
  </Property>
  <Property name="Lines" type="TStrings">
    <![CDATA[a
b
]]>
  </Property>
  <Property name="Secret" type="string" MultiValue="0" Encrypted="1">%s</Property>
  <Property name="Text" type="string" MultiValue="0">x&amp;lt;y</Property>
</Object>)"_s)
                .replace(u"%s"_s, TCryptoUtils::EncryptString(TCryptoAlgorithm::Blowfish, u"a"_s))
                .replace(u'\n', u"\r\n"_s));

  TTRXMLReader reader(writer.GetXMLDocument());
  EXPECT_EQ(reader.ReadObject()->GetObjectID(), u"{1}"_s);
  EXPECT_EQ(std::dynamic_pointer_cast<TPart>(reader.ReadObject())->Secret, u"a"_s);
  EXPECT_EQ(reader.ReadObject(), nullptr);
}

TEST_F(XMLFormats, ReadElements) {
  QStringList omissions;
  SetOmissionProc([&](const TOmission& omission, bool& raise) {
    omissions.append(omission.GetMessage());
    raise = omission.Name == u"bad.bad";
  });
  const auto read = [](const QString& members) {
    return std::dynamic_pointer_cast<TTestProject>(TXMLReader::Deserialize(
        LoadXML(u"<ORVANE><test.project>"_s + members + u"</test.project></ORVANE>"_s)));
  };
  const auto project = read(
      u"<foo><name>x</name></foo>\n<foo.bar/>\n<as.name>a</as.name><as.gone>b</as.gone>"
      "\n<test.part><COUNT>7</COUNT><flag>flase</flag>\nx<text>a<b>c</b></text></test.part><Test.Part text='a'/>"_s);
  EXPECT_EQ(omissions,
            (QStringList{
                u"test.project has no value \"foo\" (line 1)"_s, u"class : foo.bar not registered (line 2)"_s,
                u"test.project has no value \"gone\" (line 3)"_s, u"test.part has no value \"x\" (line 5)"_s,
                u"Flag : \"flase\" is no value of Boolean. Its values: True, False (line 4)"_s,
                u"text cannot take this b (line 5)"_s, u"Test.Part has no value \"text\" (line 5)"_s}));
  EXPECT_EQ(project->Name, u"a"_s);
  const auto part = std::dynamic_pointer_cast<TPart>(project->Children.at(0));
  EXPECT_EQ(part->Count, 7);
  EXPECT_TRUE(part->IsLoaded);
  EXPECT_FALSE(std::dynamic_pointer_cast<TPart>(project->Children.at(1))->IsLoaded);

  EXPECT_EQ(MessageOf([&] { read(u"<bad.bad/>"_s); }), u"class : bad.bad not registered (line 1)"_s);
  EXPECT_EQ(MessageOf([&] { TXMLReader::Deserialize(LoadXML(u"<html/>"_s)); }), u"Invalid project file"_s);
  EXPECT_EQ(TXMLReader::Deserialize(LoadXML(u"<orvane/>"_s)), nullptr);
  SetOmissionProc({});
}

// The object itself stands among the children.
TEST_F(XMLFormats, PassOverTheReferencesOfOlderFiles) {
  QStringList omissions;
  SetOmissionProc([&](const TOmission& omission, bool&) { omissions.append(omission.GetMessage()); });
  TXMLReader::Deserialize(LoadXML(u"<orvane><test.part><owner/><gone></gone></test.part></orvane>"_s));
  TTRXMLReader(LoadXML(uR"(<TRXML><Object Class="TPart">
      <Property name="Owner" type="IPart"/><Property name="Gone" type="IPart"></Property>
    </Object></TRXML>)"_s))
      .ReadObject();
  EXPECT_EQ(omissions, QStringList());
  SetOmissionProc({});
}

// A tool that knows no CDATA sections has written the documents anew.
TEST_F(XMLFormats, ReadTextsWithoutTheirLayout) {
  const struct {
    QString XML, Text;
  } cases[] = {{u"\n    a b\n  "_s, u"a b"_s},
               {u"\n\ta\n  b\n\n"_s, u"a\r\n  b\r\n"_s},
               {u"\n  a"_s, u"a"_s},
               {u" a\n "_s, u" a\r\n "_s},
               {u"\n  <![CDATA[\n a\n ]]>\n"_s, u"\r\n a\r\n "_s}};
  for (const auto& [xml, text] : cases) {
    const auto root = TXMLReader::Deserialize(
        LoadXML(u"<orvane><test.part><text>"_s + xml + u"</text></test.part></orvane>"_s));
    EXPECT_EQ(std::dynamic_pointer_cast<TPart>(root)->Text, text);
  }
}

// Properties of older files, by name, type and value.
TEST_F(XMLFormats, ReadOlderTypes) {
  TSerializationRegistry::RegisterTypeConversion(u"TOldType"_s, u"TVariableType"_s,
                                                 [](const QString& text) { return u"bt"_s + text; });
  const auto part = std::dynamic_pointer_cast<TPart>(TTRXMLReader(LoadXML(uR"(
    <TRXML><Object Class="TOldPart" XMLID="{2}">
      <Property name="Caption" type="WideString" MultiValue="1"><![CDATA[a &amp;lt; b]]></Property>
      <Property name="count" type="Cardinal">5</Property>
      <Property name="Flag" type="WordBool">False</Property>
      <Property name="Type" type="TOldType">Integer</Property>
      <Property name="Hint">by hand</Property>
      <Property name="Lines" type="Integer">5</Property>
      <Property name="Secret" type="string" MultiValue="0">in clear</Property>
      <Property name="Gone" type="string" MultiValue="0">x</Property>
    </Object></TRXML>)"_s))
                                                         .ReadObject());
  EXPECT_EQ(part->GetObjectID(), u"{2}"_s);
  EXPECT_EQ(part->Text, u"a &lt; b"_s);
  EXPECT_EQ(part->Count, 5);
  EXPECT_FALSE(part->Flag);
  EXPECT_EQ(part->Type, TVariableType::btInteger);
  EXPECT_TRUE(part->Lines.empty());
  EXPECT_EQ(part->Hint, u"by hand"_s);
  EXPECT_EQ(part->Secret, u"in clear"_s);
  EXPECT_TRUE(part->IsLoaded);
}

}  // namespace
}  // namespace Tarvo
