#include "Serialization/XML.h"

#include "Serialization/KeptValues.h"
#include "Serialization/ObjectReader.h"
#include "Serialization/ObjectWriter.h"
#include "Serialization/Registry.h"
#include "Utils/RegularExpression.h"
#include "Utils/Strings.h"
#include "Utils/XML/XMLText.h"

namespace Tarvo {

namespace {

constexpr QStringView DocumentName = u"orvane";

class TElementWriter final : public TObjectWriter {
 public:
  TElementWriter(TCryptoAlgorithm algorithm, TXMLNode parent) : TObjectWriter(algorithm), FParent(parent) {}

 private:
  QString GetObjectName(const TSerializableObject& object) const override { return GetSerializeName(object); }

  void BeginObject(const TSerializableObject& object, const QString& name) override {
    if (name.isEmpty()) throw EException(u"No SerializeName for "_s + object.GetClass().GetName());
    FParent = FParent.AddElement(name);
  }

  void EndObject() override { FParent = FParent.GetParent(); }

  void WriteValue(const TStoredProperty& property, const QString& text) override {
    WriteXMLText(FParent.AddElement(property.Name), text,
                 property.IsScript || property.Info.GetKind() == TValueKind::Strings ||
                     DoesStringHaveWhitespace(text));
  }

  void WriteKeptValue(const TKeptValue& value) override {
    WriteXMLText(FParent.AddElement(value.Name), value.Text,
                 value.Form != TKeptValue::TForm::Text || DoesStringHaveWhitespace(value.Text));
  }

  void WriteProperty(const QString& name, TCustomPropType, const QString& value) override {
    WriteXMLText(FParent.AddElement(u"as."_s + LowerLetters(name)), value, IsStringMultiline(value));
  }

  TXMLNode FParent;
};

// Line breaks within a value stand in a CDATA section. Around a plain text they are layout: that of tools
// which turn such a section into text, or of people.
QString WithoutLayout(const QString& text) {
  if (!text.startsWith(u"\r\n")) return text;
  static const TRegularExpression layout(u"^\\r\\n[ \\t]*(.*?)(\\r\\n[ \\t]*)?\\z"_s,
                                         {RegExOption::SingleLine});
  return layout.Match(text).GetGroup(1).GetValue();
}

void ReadObject(const TXMLNode& element, const std::shared_ptr<TSerializableObject>& object,
                const std::shared_ptr<TSerializableObject>& root);

bool HasValue(const TXMLNode& element, QStringView name) {
  return std::ranges::any_of(element.GetElements(),
                             [name](const TXMLNode& member) { return SameAscii(member.GetName(), name); });
}

void ReadChild(const TXMLNode& element, const QString& name,
               const std::shared_ptr<TSerializableObject>& parent,
               const std::shared_ptr<TSerializableObject>& root) {
  const TTextPosition place = GetPlace(element);
  const TClassInfo* info = TSerializationRegistry::FindClass(name).ClassType;
  if (!info) {
    info =
        FindStandInClass(*parent, name, [&element](QStringView value) { return HasValue(element, value); });
    if (!info && !name.contains(u'.')) return ReportUnknownElement(*parent, name, element);
    ReportUnknownClass(name, place);
    if (!info) return;
  }
  const auto child = CreateObject(*info, name, parent, root);
  ReadObject(element, child, root);
  AddChild(*parent, child, name, place);
}

// True when the object has taken the value. An element that holds an object is no value.
bool KeepValue(const TXMLNode& element, const TValueReader& values) {
  IKeepsValues* const keeper = values.GetKeeper();
  const QString name = element.GetName();
  if (!keeper || element.GetElement() || TSerializationRegistry::FindClass(name).ClassType) return false;
  const TXMLNode content = element.GetFirstChild();
  if (!content && name.startsWith(u"action.", Qt::CaseInsensitive)) return false;
  const bool isCData = content && content.GetKind() == TXMLNodeKind::CData;
  return keeper->KeepValue({name, ReadXMLText(element),
                            isCData ? TKeptValue::TForm::CData : TKeptValue::TForm::Text, GetPlace(element)});
}

// The format has no attributes.
void ReportAttributes(const TXMLNode& element) {
  for (const QString& name : element.GetAttributeNames())
    if (!name.startsWith(u"xml")) ReportUnknownValue(element.GetName(), name, GetPlace(element));
}

void ReadMember(const TXMLNode& element, const std::shared_ptr<TSerializableObject>& object,
                TValueReader& values, const std::shared_ptr<TSerializableObject>& root) {
  ReportAttributes(element);
  if (KeepValue(element, values)) return;
  QString name = element.GetName();
  const TTextPosition place = GetPlace(element);
  if (name.startsWith(u"as.", Qt::CaseInsensitive)) {
    name.remove(0, 3);
    const auto* extended = values.GetExtended();
    if (extended && extended->HasProperty(name)) return values.ReadExtra(name, ReadXMLText(element), place);
  }
  if (const TPropertyInfo* property = FindStoredProperty(*object, name))
    values.Read(*property, ReadXMLText(element), property->IsEncrypted(), place);
  else
    ReadChild(element, name, object, root);
}

// An object without any member stays as it was made.
void ReadObject(const TXMLNode& element, const std::shared_ptr<TSerializableObject>& object,
                const std::shared_ptr<TSerializableObject>& root) {
  if (!element.GetFirstChild()) return;
  const TObjectStateScope reading(*object, TObjectState::osReading);
  ReportStrayText(element);
  TValueReader values(*object);
  for (const TXMLNode& member : element.GetElements()) ReadMember(member, object, values, root);
  const TTextPosition place = GetPlace(element);
  const TReadingPlace taken(place);
  object->Loaded();
}

}  // namespace

TXMLDocument TXMLWriter::WriteRootObject(TSerializableObject& root) {
  TXMLDocument document(GetFileEncoding());
  TElementWriter(GetCryptoAlgorithm(root), document.AddElement(DocumentName)).WriteObject(root);
  return document;
}

std::shared_ptr<TSerializableObject> TXMLReader::Deserialize(const TXMLDocument& document) {
  const TXMLNode element = document.GetElement();
  if (!SameAscii(element.GetName(), DocumentName)) throw EException(u"Invalid project file"_s);
  const TXMLNode first = element.GetElement();
  if (!first) return nullptr;
  const QString name = first.GetName();
  const TClassInfo* info = TSerializationRegistry::FindClass(name).ClassType;
  if (!info) {
    ReportOmission(
        {TOmission::TKind::UnknownClass, name, u"class not found for : "_s + name, GetPlace(first)});
    return nullptr;
  }
  const auto root = CreateObject(*info, name, nullptr, nullptr);
  ReportAttributes(first);
  ReportStrayText(element);
  ReadObject(first, root, root);
  for (const TXMLNode& other : element.GetElements())
    if (other != first) ReportMisplacedObject(other.GetName(), element.GetName(), GetPlace(other));
  return root;
}

void ReportStrayText(const TXMLNode& object) {
  for (TXMLNode node = object.GetFirstChild(); node; node = node.GetNextSibling()) {
    if (node.GetKind() != TXMLNodeKind::Text && node.GetKind() != TXMLNodeKind::CData) continue;
    const QString text = Trim(node.GetText()).toString();
    if (!text.isEmpty()) ReportUnknownValue(object.GetName(), text, GetPlace(node));
  }
}

void ReportUnknownElement(const TSerializableObject& object, const QString& name, const TXMLNode& element) {
  const bool isReference = !element.GetFirstChild() && !element.GetName().contains(u'.');
  if (!isReference) ReportUnknownValue(object, name, element.GetText(), GetPlace(element));
}

TTextPosition GetPlace(const TXMLNode& node) { return {.Line = node.GetLine()}; }

void WriteXMLText(TXMLNode element, const QString& text, bool asCData) {
  const QString escaped = EscapeForXML(text, true, false);
  asCData ? element.SetCData(escaped) : element.SetText(escaped);
}

QString ReadXMLText(const TXMLNode& element) {
  for (const TXMLNode& inner : element.GetElements())
    ReportMisplacedObject(inner.GetName(), element.GetName(), GetPlace(inner));
  const bool isPlain = element.GetFirstChild().GetKind() == TXMLNodeKind::Text;
  return UnEscapeForXML(isPlain ? WithoutLayout(element.GetText()) : element.GetText());
}

}  // namespace Tarvo
