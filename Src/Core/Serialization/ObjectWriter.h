// What the writers of all project formats have in common.
#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "Serialization/Common.h"

namespace Tarvo {

enum class TCryptoAlgorithm;
struct TKeptValue;

// So deep a nesting of objects is an accident or an attack, and would end the stack of those who walk through
// it. No format holds it.
constexpr int MaximumObjectDepth = 900;

// The algorithm of the project that the object belongs to; Blowfish where there is none.
TCryptoAlgorithm GetCryptoAlgorithm(const TSerializableObject& object);

// Nothing for a value that has not been encrypted, as far as that can be told: Blowfish decrypts any.
std::optional<QString> TryDecryptStoredString(TCryptoAlgorithm algorithm, const QString& value,
                                              const QString& key = {});
// The same for what may come from a place where the other algorithm was chosen. A text that is nothing but a
// reference, such as %!PASSWORD%, stays as it is: this is how people write passwords into a project file.
// FailToDecrypt tells them so.
std::optional<QString> TryDecryptForeignString(TCryptoAlgorithm algorithm, const QString& value,
                                               const QString& key = {});
[[noreturn]] void FailToDecrypt();

// Walks through a tree of objects and hands over what is to be stored of each: a text that is not empty, a
// number, a Boolean or an enumeration that is not the declared default, and everything else always. An empty
// text counts as well where a new object begins with a filled one.
class TObjectWriter : protected ICustomPropertyWriter {
 public:
  // With all below it. What cannot be written raises, and the message names the objects on the way there.
  void WriteObject(TSerializableObject& object);

 protected:
  // A property of a class, as far as files hold it.
  struct TStoredProperty {
    const TPropertyInfo& Info;
    QString Name;  // in lower case
    bool IsScript;
    bool StartsFilled;
  };

  // withForced: also properties that are Forced (Utils/Objects/Object.h), for the older XML.
  explicit TObjectWriter(TCryptoAlgorithm algorithm, bool withForced = false)
      : FCryptoAlgorithm(algorithm), FWithForced(withForced) {}
  ~TObjectWriter() override = default;

  virtual QString GetObjectName(const TSerializableObject& object) const = 0;
  virtual void BeginObject(const TSerializableObject& object, const QString& name) = 0;
  virtual void EndObject() = 0;
  virtual void WriteValue(const TStoredProperty& property, const QString& text) = 0;
  // The older XML (TRXML.h) has no place for these values.
  virtual void WriteKeptValue(const TKeptValue& /*value*/) {}
  // Extra properties come through ICustomPropertyWriter. They are always written, since their default values
  // are not known here.

 private:
  using TStoredProperties = std::vector<TStoredProperty>;

  const TStoredProperties& GetStoredProperties(const TClassInfo& info);
  void WriteValues(const TSerializableObject& object);
  QString Encrypt(const TPropertyInfo& property, const QString& text) const;

  TCryptoAlgorithm FCryptoAlgorithm;
  bool FWithForced;
  int FDepth = 0;
  std::unordered_map<const TClassInfo*, TStoredProperties> FClasses;
};

}  // namespace Tarvo
