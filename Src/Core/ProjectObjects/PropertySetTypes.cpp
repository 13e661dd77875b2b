#include "ProjectObjects/PropertySetTypes.h"

#include <algorithm>

#include "ProjectObjects/CustomPropertySet.h"
#include "Serialization/Registry.h"

namespace Tarvo {

QString TPropertySetDef::GetSerializeName() const {
  return u"propertyset."_s + LowerLetters(TypeName).remove(u' ').remove(u'.');
}

void TKQPropertySetTypeRegistry::RegisterUserPropertySetType(const TPropertySetDef& definition) {
  const TClassInfo& info = ClassOf<TKQCustomPropertySetObject>();
  if (Add({definition.TypeName, &info, std::make_shared<const TPropertySetDef>(definition)}))
    TSerializationRegistry::RegisterClass<TKQCustomPropertySetObject>(definition.GetSerializeName());
}

TStringList TKQPropertySetTypeRegistry::GetPropertySetTypes() const {
  TStringList names;
  const auto types = FTypes.Lock();
  for (const TType& type : *types) names.push_back(type.Name);
  return names;
}

std::shared_ptr<TKQPropertySetObject> TKQPropertySetTypeRegistry::CreatePropertySet(
    const QString& typeName) const {
  const TType type = Find(typeName);
  if (!type.Class) throw EPropertySetException(u"Invalid property set type : "_s + typeName);
  auto propertySet = std::static_pointer_cast<TKQPropertySetObject>(type.Class->Create());
  if (type.Definition) static_cast<TKQCustomPropertySetObject&>(*propertySet).Setup(*type.Definition);
  return propertySet;
}

std::shared_ptr<const TPropertySetDef> TKQPropertySetTypeRegistry::GetPropertySetDef(
    const QString& typeName) const {
  return Find(typeName).Definition;
}

bool TKQPropertySetTypeRegistry::Add(TType type) {
  const auto types = FTypes.Lock();
  const auto isSame = [&](const TType& other) { return SameLetters(other.Name, type.Name); };
  if (std::ranges::any_of(*types, isSame)) return false;
  types->push_back(std::move(type));
  return true;
}

TKQPropertySetTypeRegistry::TType TKQPropertySetTypeRegistry::Find(const QString& typeName) const {
  const auto types = FTypes.Lock();
  const auto found =
      std::ranges::find_if(*types, [&](const TType& type) { return SameLetters(type.Name, typeName); });
  return found == types->end() ? TType() : *found;
}

TKQPropertySetTypeRegistry& PropertySetTypeRegistry() {
  static TKQPropertySetTypeRegistry registry;
  return registry;
}

}  // namespace Tarvo
