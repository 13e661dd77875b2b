#pragma once

#include "ProjectObjects/PropertySet.h"
#include "ProjectObjects/PropertyStore.h"

namespace Tarvo {

// A type of property set that an action package defines. The texts of its properties are those of a new set.
struct TPropertySetDef {
  QString TypeName;
  std::vector<TStoredProperty> Properties;

  QString GetSerializeName() const;  // "propertyset.myversioninfo" for "My Version.Info"
};

// The types of property sets, by the names that people choose them by. Start-up registers those of the
// engine, and action packages their own while they load. The first type keeps a name; letter case does not
// matter.
class TKQPropertySetTypeRegistry {
 public:
  template <std::derived_from<TKQPropertySetObject> T>
  void RegisterPropertySetType() {
    Add({ClassOf<T>().GetTitle(), &ClassOf<T>(), nullptr});
  }
  void RegisterUserPropertySetType(const TPropertySetDef& definition);

  TStringList GetPropertySetTypes() const;  // in the order of registration
  std::shared_ptr<TKQPropertySetObject> CreatePropertySet(const QString& typeName) const;
  // None for the engine's own types.
  std::shared_ptr<const TPropertySetDef> GetPropertySetDef(const QString& typeName) const;

 private:
  struct TType {
    QString Name;
    const TClassInfo* Class = nullptr;
    std::shared_ptr<const TPropertySetDef> Definition;
  };

  bool Add(TType type);
  TType Find(const QString& typeName) const;

  TGuarded<std::vector<TType>> FTypes;
};

TKQPropertySetTypeRegistry& PropertySetTypeRegistry();

}  // namespace Tarvo
