// Turns the names that project files hold into classes, and old names into current ones.
#pragma once

#include <functional>
#include <vector>

#include "Serialization/Common.h"
#include "Utils/Objects/ClassInfo.h"

namespace Tarvo {

// Filled at start-up and while plug-ins load; it never shrinks. Names are found without regard to letter
// case.
class TSerializationRegistry {
 public:
  using TTypeConversion = std::function<QString(const QString&)>;

  // A class that has neither a stored name nor chooses one itself (ISerializeAs) is not registered. The first
  // class keeps a name for reading; all classes are written under theirs.
  template <std::derived_from<TSerializableObject> T>
  static void RegisterClass(const QString& serializeName = {}) {
    RegisterClass(ClassOf<T>(), serializeName, std::derived_from<T, ISerializeAs>);
  }
  template <class... T>
  static void RegisterClasses() {
    (RegisterClass<T>(), ...);
  }
  static void RegisterClass(const TClassInfo& info, const QString& serializeName, bool namesItself);
  static void RegisterClassAlias(const TClassInfo& info, const QString& oldClassName);
  static void RegisterEnumValueAlias(TEnumInfo& type, const QString& oldName, const QString& newName);
  static void RegisterTypeConversion(const QString& oldTypeName, const QString& newTypeName,
                                     TTypeConversion conversion);
  // One class under a further name, told apart by an identifier. A name that is taken raises.
  static void RegisterProxy(const TClassInfo& info, const QString& serializeName, const QString& id);

  struct TSerializationInfo {
    const TClassInfo* ClassType = nullptr;  // none when the name is unknown
    QString ID;                             // of a proxy
  };
  static TSerializationInfo FindClass(const QString& serializeName);
  static const TClassInfo* FindClassByClassName(const QString& className);  // old names included
  static QString FindSerializeName(const TClassInfo& info);                 // empty when not registered
  static QString GetClassAlias(const QString& name);  // the name itself when it is no alias
  static QString GetEnumValueAlias(const TEnumInfo& type, const QString& oldName);
  static TTypeConversion GetTypeConvertor(const QString& oldTypeName, const QString& newTypeName);

  static std::vector<const TClassInfo*> GetRegisteredClasses();  // by class name
};

}  // namespace Tarvo
