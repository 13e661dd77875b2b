#pragma once

#include <optional>
#include <vector>

#include "Utils/Guarded.h"
#include "Utils/Objects/Variant.h"

namespace Tarvo {

// The types of values that action packages define.
enum class TKQUserActionPropertyType { ptString, ptStrings, ptInteger, ptBoolean, ptDateTime, ptDouble };

// One value of a property store. Its text is what people have written, in the forms of their locale.
struct TStoredProperty {
  QString Name;
  TKQUserActionPropertyType Type = TKQUserActionPropertyType::ptString;
  QString Text;

  TVariant GetValue() const;  // of the type; raises EConvertError when the text means none
};

// Named values that an action package defines, in its order. Any thread may use them. Letter case does not
// matter in names.
class TPropertyStore {
 public:
  void Define(std::vector<TStoredProperty> properties) { FProperties.Set(std::move(properties)); }

  std::vector<TStoredProperty> GetProperties() const { return FProperties.Get(); }
  std::optional<TStoredProperty> FindProperty(QStringView name) const;
  // False when there is no such property. A text that means no value of its type raises.
  bool SetText(QStringView name, const QString& text);

 private:
  TGuarded<std::vector<TStoredProperty>> FProperties;
};

}  // namespace Tarvo
