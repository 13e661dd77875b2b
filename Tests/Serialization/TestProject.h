// A project that takes every kind of object, and its way through each format.
#pragma once

#include <QBuffer>

#include "Project/Interfaces.h"
#include "Serialization/DSL.h"
#include "Serialization/Registry.h"
#include "Serialization/TRXML.h"
#include "Serialization/XML.h"
#include "Utils/Ciphers/Crypto.h"
#include "Utils/Objects/ClassTable.h"
#include "Variables/Namespace.h"

namespace Tarvo {

class TTestProject : public IKQProject {
 public:
  static void Describe(TClass<TTestProject, IKQProject>& c) {
    c.StoredAs("test.project");
    c.Property("CryptoLevel", &TTestProject::Algorithm).Default(TCryptoAlgorithm::Blowfish);
    c.Property("Name", &TTestProject::Name);
  }

  QString GetName() const override { return Name; }
  QString GetFileName() const override { return {}; }
  QString GetProjectID() const override { return {}; }
  QString GetEditPassword() const override { return EditPassword; }
  TCryptoAlgorithm GetCryptoAlgorithm() const override { return Algorithm; }
  std::shared_ptr<TVariableNamespace> GetVariables() const override { return Variables; }
  void RemoveActionList(const ITarget& list) override {
    std::erase_if(Children, [&](const auto& child) { return child.get() == &list; });
  }

  void GetChildren(const TSerializeChildProc& proc) const override {
    for (const auto& child : Children) proc(*child);
  }
  bool AddChildObject(const std::shared_ptr<TSerializableObject>& child) override {
    Children.push_back(child);
    return true;
  }

  QString Name, EditPassword;
  const std::shared_ptr<TVariableNamespace> Variables = New<TVariableNamespace>();
  TCryptoAlgorithm Algorithm = TCryptoAlgorithm::Blowfish;
  std::vector<std::shared_ptr<TSerializableObject>> Children;
};

inline QString WriteText(IKQProject& project) {
  QBuffer buffer;
  buffer.open(QIODevice::WriteOnly);
  TDSLWriter::WriteToStream(project, buffer, TTextEncoding::Utf16LE);
  return DecodeText(buffer.data()).Text;
}

inline std::shared_ptr<TTestProject> ReadText(const QString& text) {
  QBuffer buffer;
  buffer.setData(EncodeText(text, TTextEncoding::Utf16LE, true));
  buffer.open(QIODevice::ReadOnly);
  return std::static_pointer_cast<TTestProject>(
      TDSLProjectReader::ReadFromStream(buffer, &ClassOf<TTestProject>()));
}

inline TXMLDocument LoadXML(const QString& text) {
  TXMLDocument document;
  if (!document.LoadFromText(text)) throw EException(document.GetParseError().Reason);
  return document;
}

struct TTestFormat {
  const char* Name;
  std::shared_ptr<TTestProject> (*WriteAndRead)(TTestProject& project);
};

inline constexpr TTestFormat TestFormats[] = {
    {"text", [](TTestProject& project) { return ReadText(WriteText(project)); }},
    {"XML",
     [](TTestProject& project) {
       const TXMLDocument document = LoadXML(TXMLWriter::WriteRootObject(project).GetXML(2));
       return std::dynamic_pointer_cast<TTestProject>(TXMLReader::Deserialize(document));
     }},
    {"older dialect", [](TTestProject& project) {
       TTRXMLWriter writer;
       writer.WriteObject(project);
       const TXMLDocument document = LoadXML(writer.GetXMLDocument().GetXML(2));
       return std::dynamic_pointer_cast<TTestProject>(TTRXMLReader(document).ReadObject());
     }}};

}  // namespace Tarvo
