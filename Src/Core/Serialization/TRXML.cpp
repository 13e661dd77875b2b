#include "Serialization/TRXML.h"

#include "Serialization/KeptValues.h"
#include "Serialization/ObjectReader.h"
#include "Serialization/ObjectWriter.h"
#include "Serialization/Registry.h"
#include "Serialization/XML.h"
#include "Utils/Ciphers/Crypto.h"
#include "Utils/Strings.h"

namespace Tarvo {

namespace {

constexpr QStringView TRXMLName = u"TRXML";

class TObjectElementWriter final : public TObjectWriter {
 public:
  TObjectElementWriter(TCryptoAlgorithm algorithm, TXMLNode parent)
      : TObjectWriter(algorithm, true), FParent(parent) {}

 private:
  QString GetObjectName(const TSerializableObject& object) const override {
    return object.GetClass().GetName();
  }

  void BeginObject(const TSerializableObject& object, const QString& name) override {
    ReportUnknownType(object);
    FParent = FParent.AddElement(u"Object");
    FParent.SetAttribute(u"Class", name);
    FParent.SetAttribute(u"XMLID", object.GetObjectID());
  }

  void EndObject() override { FParent = FParent.GetParent(); }

  void WriteValue(const TStoredProperty& property, const QString& text) override {
    const TPropertyInfo& info = property.Info;
    TXMLNode element = AddValue(u"Property", info.GetName(), info.GetTypeName());
    if (info.GetKind() == TValueKind::Text)
      WriteText(element, text);
    else
      WriteXMLText(element, text, info.GetKind() == TValueKind::Strings);
    if (info.IsEncrypted()) element.SetAttribute(u"Encrypted", u"1");
  }

  void WriteProperty(const QString& name, TCustomPropType type, const QString& value) override {
    TXMLNode element = AddValue(u"CustomProperty", name, EnumName(type));
    if (type == TCustomPropType::ptString || type == TCustomPropType::ptStrings)
      WriteText(element, value);
    else
      WriteXMLText(element, value, false);
  }

  // The dialect has no place for the name of the type, nor for values that nobody knows.
  static void ReportUnknownType(const TSerializableObject& object) {
    const QString name = dynamic_cast<const IKeepsValues*>(&object) ? GetSerializeName(object) : QString();
    if (!name.isEmpty() && !TSerializationRegistry::FindClass(name).ClassType) ReportUnknownClass(name, {});
  }

  TXMLNode AddValue(QStringView element, const QString& name, const QString& type) {
    TXMLNode value = FParent.AddElement(element);
    value.SetAttribute(u"name", name);
    value.SetAttribute(u"type", type);
    return value;
  }

  static void WriteText(TXMLNode element, const QString& text) {
    const bool isMultiValue = DoesStringHaveWhitespace(text);
    element.SetAttribute(u"MultiValue", isMultiValue ? u"1" : u"0");
    WriteXMLText(element, text, isMultiValue);
  }

  TXMLNode FParent;
};

// The name for all types whose values look the same in a file, so that one can be read as the other.
QString GetTypeFamily(const QString& type) {
  struct TFamily {
    QStringView Name;
    std::initializer_list<QStringView> Others;
  };
  static const TFamily families[] = {{u"string",
                                      {u"UTF8String", u"WideString", u"UnicodeString", u"AnsiString",
                                       u"ShortString", u"TStrings", u"TVariableName", u"TScriptProperty"}},
                                     {u"Boolean", {u"WordBool"}},
                                     {u"Integer", {u"Cardinal", u"Int64", u"TBuildVariableType"}}};
  for (const TFamily& family : families)
    for (const QStringView other : family.Others)
      if (SameAscii(type, other)) return family.Name.toString();
  return type;
}

void ReadProperty(const TXMLNode& element, TSerializableObject& object, TValueReader& values) {
  const QString name = element.GetAttribute(u"name");
  const TPropertyInfo* property = FindStoredProperty(object, object.GetRenamedProperty(name));
  QString text = ReadXMLText(element);
  if (!property) return ReportUnknownElement(object, name, element);
  const QString type = property->GetTypeName(), storedType = element.GetAttribute(u"type", type);
  if (!SameAscii(GetTypeFamily(storedType), GetTypeFamily(type))) {
    const auto convert = TSerializationRegistry::GetTypeConvertor(storedType, type);
    if (!convert) return ReportUnknownValue(object, name + u" : "_s + storedType, text, GetPlace(element));
    text = convert(text);
  }
  values.Read(*property, text, element.GetAttribute(u"Encrypted") == u"1", GetPlace(element));
}

const TClassInfo* FindClass(const TXMLNode& element) {
  const QString name = element.GetAttribute(u"Class");
  const TClassInfo* info = TSerializationRegistry::FindClassByClassName(name);
  if (!info) ReportUnknownClass(name, GetPlace(element));
  return info;
}

void ReadMembers(const TXMLNode& element, const std::shared_ptr<TSerializableObject>& object,
                 const std::shared_ptr<TSerializableObject>& root) {
  const TObjectStateScope reading(*object, TObjectState::osReading);
  ReportStrayText(element);
  TValueReader values(*object);
  for (const TXMLNode& member : element.GetElements()) {
    const QString kind = member.GetName();
    if (kind == u"Property") {
      ReadProperty(member, *object, values);
    } else if (kind == u"CustomProperty" && values.GetExtended()) {
      values.ReadExtra(member.GetAttribute(u"name"), ReadXMLText(member), GetPlace(member));
    } else if (kind == u"Object") {
      const TClassInfo* info = FindClass(member);
      if (!info) continue;
      const QString name = member.GetAttribute(u"Class");
      const auto child = CreateObject(*info, name, object, root);
      ReadMembers(member, child, root);
      AddChild(*object, child, name, GetPlace(member));
    } else {
      ReportUnknownValue(*object, kind, member.GetText(), GetPlace(member));
    }
  }
  if (element.HasAttribute(u"XMLID")) object->SetObjectID(element.GetAttribute(u"XMLID"));
  const TTextPosition place = GetPlace(element);  // a copy has none
  const TReadingPlace taken(place);
  object->Loaded();
}

}  // namespace

TTRXMLWriter::TTRXMLWriter() : FDocument(GetFileEncoding()) { FDocument.AddElement(TRXMLName); }

void TTRXMLWriter::WriteObject(TSerializableObject& object) {
  TObjectElementWriter(GetCryptoAlgorithm(object), FDocument.GetElement()).WriteObject(object);
}

TTRXMLReader::TTRXMLReader(const TXMLDocument& document)
    : FNext(document.GetElement().GetElement(u"Object")) {}

std::shared_ptr<TSerializableObject> TTRXMLReader::ReadObject(
    const std::shared_ptr<TSerializableObject>& root) {
  if (!FNext) return nullptr;
  const TTolerantReading reading;
  const TXMLNode element = FNext;
  do {
    FNext = FNext.GetNextSibling();
  } while (FNext && FNext.GetName() != u"Object");

  const TClassInfo* info = FindClass(element);
  if (!info) return nullptr;
  const auto object = CreateObject(*info, element.GetAttribute(u"Class"), nullptr, root);
  ReadMembers(element, object, root ? root : object);
  return object;
}

}  // namespace Tarvo
