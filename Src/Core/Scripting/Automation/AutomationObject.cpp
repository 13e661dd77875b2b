#include "Scripting/Automation/AutomationObject.h"

#include "Utils/Objects/ClassInfo.h"

namespace Tarvo {

QString TAutomationObject::GetTypeName() const { return GetClass().GetName().mid(1); }

TMemberKind TAutomationObject::FindMember(QStringView name) const {
  return TObject::FindMember(name.isEmpty() ? GetDefaultMember() : name);
}

TVariant TAutomationObject::Invoke(QStringView name, std::span<TVariant> arguments) {
  return TObject::Invoke(name.isEmpty() ? GetDefaultMember() : name, arguments);
}

void TAutomationObject::Put(QStringView name, std::span<TVariant> arguments) {
  const QStringView member = name.isEmpty() ? GetDefaultMember() : name;
  if (arguments.size() != 2 || !PutItem(member, arguments[0], arguments[1])) TObject::Put(member, arguments);
}

TVariant TSequentialObject::Invoke(QStringView name, std::span<TVariant> arguments) {
  const std::scoped_lock lock(FLock);
  return TAutomationObject::Invoke(name, arguments);
}

void TSequentialObject::Put(QStringView name, std::span<TVariant> arguments) {
  const std::scoped_lock lock(FLock);
  TAutomationObject::Put(name, arguments);
}

}  // namespace Tarvo
