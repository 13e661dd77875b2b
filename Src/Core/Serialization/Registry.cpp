#include "Serialization/Registry.h"

#include <algorithm>

namespace Tarvo {

namespace {

struct TTables {
  std::unordered_map<const TClassInfo*, QString> SerializeNames;
  TNameMap<const TClassInfo*> Classes;                         // by class name
  TNameMap<TSerializationRegistry::TSerializationInfo> Types;  // by stored name
  TNameMap<QString> ClassAliases;                              // old class name to current one
  TNameMap<TSerializationRegistry::TTypeConversion> TypeConversions;
};

TGuarded<TTables>& Tables() {
  static TGuarded<TTables> tables;
  return tables;
}

}  // namespace

void TSerializationRegistry::RegisterClass(const TClassInfo& info, const QString& serializeName,
                                           bool namesItself) {
  QString name = serializeName.isEmpty() ? info.GetStoredName() : serializeName;
  if (name.isEmpty() && !namesItself) return;
  if (name.isEmpty()) name = info.GetName();

  auto tables = Tables().Lock();
  for (const QString& former : info.GetFormerNames())
    tables->ClassAliases.insert_or_assign(former, info.GetName());
  tables->SerializeNames.insert_or_assign(&info, LowerLetters(name));
  tables->Classes.insert_or_assign(info.GetName(), &info);
  if (!tables->Types.emplace(name, TSerializationInfo{&info, {}}).second) return;
  for (const QString& alias : info.GetStoredAliases())
    tables->Types.insert_or_assign(alias, TSerializationInfo{&info, {}});
}

void TSerializationRegistry::RegisterClassAlias(const TClassInfo& info, const QString& oldClassName) {
  Tables().Lock()->ClassAliases.insert_or_assign(oldClassName, info.GetName());
}

void TSerializationRegistry::RegisterEnumValueAlias(TEnumInfo& type, const QString& oldName,
                                                    const QString& newName) {
  type.AddAlias(oldName, newName);
}

void TSerializationRegistry::RegisterTypeConversion(const QString& oldTypeName, const QString& newTypeName,
                                                    TTypeConversion conversion) {
  Tables().Lock()->TypeConversions.insert_or_assign(oldTypeName + u'_' + newTypeName, std::move(conversion));
}

void TSerializationRegistry::RegisterProxy(const TClassInfo& info, const QString& serializeName,
                                           const QString& id) {
  if (!Tables().Lock()->Types.emplace(serializeName, TSerializationInfo{&info, id}).second)
    throw EException(u"Serialization type name : "_s + serializeName + u" is already registered!"_s);
}

TSerializationRegistry::TSerializationInfo TSerializationRegistry::FindClass(const QString& serializeName) {
  const auto tables = Tables().Lock();
  const TSerializationInfo* found = FindName(tables->Types, serializeName);
  return found ? *found : TSerializationInfo();
}

const TClassInfo* TSerializationRegistry::FindClassByClassName(const QString& className) {
  const auto tables = Tables().Lock();
  const QString* current = FindName(tables->ClassAliases, className);
  const auto* found = FindName(tables->Classes, current ? *current : className);
  return found ? *found : nullptr;
}

QString TSerializationRegistry::FindSerializeName(const TClassInfo& info) {
  const auto tables = Tables().Lock();
  const auto found = tables->SerializeNames.find(&info);
  return found == tables->SerializeNames.end() ? QString() : found->second;
}

QString TSerializationRegistry::GetClassAlias(const QString& name) {
  const auto tables = Tables().Lock();
  const QString* current = FindName(tables->ClassAliases, name);
  return current ? *current : name;
}

QString TSerializationRegistry::GetEnumValueAlias(const TEnumInfo& type, const QString& oldName) {
  return type.GetAlias(oldName);
}

TSerializationRegistry::TTypeConversion TSerializationRegistry::GetTypeConvertor(const QString& oldTypeName,
                                                                                 const QString& newTypeName) {
  const auto tables = Tables().Lock();
  const TTypeConversion* found = FindName(tables->TypeConversions, oldTypeName + u'_' + newTypeName);
  return found ? *found : nullptr;
}

std::vector<const TClassInfo*> TSerializationRegistry::GetRegisteredClasses() {
  std::vector<const TClassInfo*> classes;
  const auto tables = Tables().Lock();
  for (const auto& [info, name] : tables->SerializeNames) classes.push_back(info);
  std::ranges::sort(classes, {}, [](const TClassInfo* info) { return info->GetName(); });
  return classes;
}

}  // namespace Tarvo
