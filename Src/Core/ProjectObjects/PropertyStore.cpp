#include "ProjectObjects/PropertyStore.h"

#include <algorithm>

#include "Utils/Text.h"

namespace Tarvo {

TVariant TStoredProperty::GetValue() const {
  const TVariant value = Text.isEmpty() ? TVariant() : TVariant(Text);
  switch (Type) {
    case TKQUserActionPropertyType::ptInteger:
      return value.ToInteger();
    case TKQUserActionPropertyType::ptBoolean:
      return value.ToBoolean();
    case TKQUserActionPropertyType::ptDateTime:
      return value.ToDateTime();
    case TKQUserActionPropertyType::ptDouble:
      return value.ToDouble();
    case TKQUserActionPropertyType::ptString:
    case TKQUserActionPropertyType::ptStrings:
      break;
  }
  return Text;
}

std::optional<TStoredProperty> TPropertyStore::FindProperty(QStringView name) const {
  const auto properties = FProperties.Lock();
  const auto found = std::ranges::find_if(
      *properties, [&](const TStoredProperty& property) { return SameLetters(property.Name, name); });
  return found == properties->end() ? std::nullopt : std::optional(*found);
}

bool TPropertyStore::SetText(QStringView name, const QString& text) {
  const auto properties = FProperties.Lock();
  for (TStoredProperty& property : *properties) {
    if (!SameLetters(property.Name, name)) continue;
    TStoredProperty changed{property.Name, property.Type, text};
    changed.GetValue();
    property = std::move(changed);
    return true;
  }
  return false;
}

}  // namespace Tarvo
