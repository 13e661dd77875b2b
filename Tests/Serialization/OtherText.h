// Values for the properties of any class.
#pragma once

#include "Utils/Ciphers/Crypto.h"
#include "Utils/Objects/ClassInfo.h"

namespace Tarvo {

// A text for the property that means another value than the one it has.
inline QString OtherText(const TPropertyInfo& property, const QString& text) {
  switch (property.GetKind()) {
    case TValueKind::Integer:
    case TValueKind::Int64:
      return text == u"7" ? u"8"_s : u"7"_s;
    case TValueKind::Boolean:
      return text == u"True" ? u"False"_s : u"True"_s;
    case TValueKind::Enumeration:
      return property.GetEnum()->GetValueName(text == property.GetEnum()->GetValueName(0));
    case TValueKind::Set:
      return text == u"[]" ? u'[' + property.GetEnum()->GetValueName(0) + u']' : u"[]"_s;
    case TValueKind::Float:
    case TValueKind::DateTime:
      return text == u"1.25" ? u"2.5"_s : u"1.25"_s;
    case TValueKind::Character:
      return text == u"x" ? u"y"_s : u"x"_s;
    default:
      // These take only what they can decrypt.
      if (property.GetName() == u"EncryptedValue" || property.GetName() == u"Token")
        return TCryptoUtils::EncryptString(TCryptoAlgorithm::Blowfish, u"xä😀"_s);
      return text + u"xä😀"_s;
  }
}

}  // namespace Tarvo
