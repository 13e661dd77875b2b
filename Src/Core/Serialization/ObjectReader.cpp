#include "Serialization/ObjectReader.h"

#include <cstdio>

#include "Serialization/ObjectWriter.h"
#include "Utils/Ciphers/Crypto.h"
#include "Utils/Objects/ClassInfo.h"

namespace Tarvo {

std::shared_ptr<TSerializableObject> CreateObject(const TClassInfo& info, const QString& name,
                                                  const std::shared_ptr<TSerializableObject>& parent,
                                                  const std::shared_ptr<TSerializableObject>& root) {
  auto object = std::static_pointer_cast<TSerializableObject>(info.Create());
  object->CreateEx(parent, name);
  if (root) object->SetRootObject(root);
  return object;
}

const TPropertyInfo* FindStoredProperty(const TSerializableObject& object, QStringView name) {
  const TPropertyInfo* property = object.GetClass().FindProperty(name);
  return property && property->IsPublished() && !property->IsReadOnly() ? property : nullptr;
}

void ReadValue(TSerializableObject& object, const TPropertyInfo& property, const QString& text) try {
  if (property.IsEncrypted())
    ReadEncryptedValue(object, property, text);
  else
    property.SetText(object, text);
} catch (const std::exception&) {
  ReportUnreadValue(CurrentExceptionMessage());
}

void ReadExtraValue(ICustomPropertyObject& object, const QString& name, const QString& text) try {
  object.UpdateProperty(name, text);
} catch (const std::exception&) {
  ReportUnreadValue(CurrentExceptionMessage());
}

void ReadEncryptedValue(TSerializableObject& object, const TPropertyInfo& property, const QString& text) {
  const QString key = property.GetEncryptionKey();
  auto value = TCryptoUtils::TryDecryptString(GetCryptoAlgorithm(object), text, key);
  if (!value && !key.isEmpty())  // older projects have such values in Blowfish, whatever their algorithm
    value = TCryptoUtils::TryDecryptString(TCryptoAlgorithm::Blowfish, text, key);
  if (value) return void(property.SetText(object, *value));
  object.SetUnreadableValue(property, text);
  ReportUnreadValue(u"The value of "_s + property.GetName() + u" cannot be decrypted"_s);
}

void ReportUnreadValue(const QString& message) {
  std::fprintf(stdout, "%s\n", qUtf8Printable(message));
  std::fflush(stdout);
}

}  // namespace Tarvo
