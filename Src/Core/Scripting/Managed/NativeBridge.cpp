#include "Scripting/Managed/NativeBridge.h"

#include <algorithm>

#include "Utils/Exceptions.h"
#include "Utils/Objects/ClassInfo.h"

namespace Tarvo {

namespace {

template <class T>
const T& Numbered(const std::vector<T>& items, qint64 number) {
  if (number < 1 || number > std::ssize(items)) throw EArgumentException(u"There is no such object."_s);
  return items[size_t(number - 1)];
}

}  // namespace

TNativeClassInfo GetNativeClassInfo(const TClassInfo& type) {
  TNativeClassInfo info{.ClassName = type.GetName()};
  for (const auto& [name, member] : type.GetScriptMembers())
    (member.Method ? info.Methods : info.Properties).push_back(name);
  std::ranges::sort(info.Methods);
  std::ranges::sort(info.Properties);
  return info;
}

qint64 TNativeObjects::Add(const std::shared_ptr<IDispatch>& object) {
  const auto [place, isNew] = FNumbers.try_emplace(object.get(), std::ssize(FObjects) + 1);
  if (isNew) FObjects.push_back(object);
  return place->second;
}

qint64 TNativeObjects::GetClassNumber(const IDispatch& object) {
  const auto* const described = dynamic_cast<const TObject*>(&object);
  if (!described) return 0;
  const auto found = std::ranges::find(FClasses, &described->GetClass());
  const qint64 number = found - FClasses.begin() + 1;
  if (found == FClasses.end()) FClasses.push_back(&described->GetClass());
  return number;
}

const std::shared_ptr<IDispatch>& TNativeObjects::GetObject(qint64 number) const {
  return Numbered(FObjects, number);
}

const TClassInfo& TNativeObjects::GetClass(qint64 number) const { return *Numbered(FClasses, number); }

}  // namespace Tarvo
