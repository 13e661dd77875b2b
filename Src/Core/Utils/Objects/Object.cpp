#include "Utils/Objects/Object.h"

#include "Utils/Exceptions.h"
#include "Utils/Objects/ClassInfo.h"
#include "Utils/Objects/Strings.h"

namespace Tarvo {

namespace {

const TClassInfo::TMember& GetMember(const TObject& object, QStringView name) {
  const TClassInfo::TMember* member = object.GetClass().FindScriptMember(name);
  if (!member) throw EException(Format(u"%s has no member %s", object.GetClass().GetName(), name));
  return *member;
}

}  // namespace

const TClassInfo& TObject::GetClass() const {
  Assert(FClass != nullptr, "An object of a described class is made by New");
  return *FClass;
}

TMemberKind TObject::FindMember(QStringView name) const {
  const TClassInfo::TMember* member = GetClass().FindScriptMember(name);
  return !member ? TMemberKind::None : member->Method ? TMemberKind::Method : TMemberKind::Property;
}

TVariant TObject::Invoke(QStringView name, std::span<TVariant> arguments) {
  const TClassInfo::TMember& member = GetMember(*this, name);
  if (member.Method) return member.Method->Call(*this, arguments);
  if (!arguments.empty()) return GetListIn(name)->Invoke({}, arguments);
  if (member.Property->GetKind() != TValueKind::Strings) return member.Property->GetValue(*this);
  return std::shared_ptr<IDispatch>(New<TStrings_Wrapper>(shared_from_this(), *member.Property));
}

void TObject::Put(QStringView name, std::span<TVariant> arguments) {
  const TClassInfo::TMember& member = GetMember(*this, name);
  if (member.Property && arguments.size() > 1) return GetListIn(name)->Put({}, arguments);
  if (!member.Property || arguments.size() != 1) throw EException(Format(u"%s cannot be set", name));
  member.Property->SetValue(*this, arguments[0]);
}

// An index behind a property is meant for the object that it gives.
std::shared_ptr<IDispatch> TObject::GetListIn(QStringView property) {
  const TVariant value = Invoke(property, {});
  if (value.GetKind() != TVariant::TKind::Object || !value.ToObject())
    throw EException(Format(u"The property %s takes no index", property));
  return value.ToObject();
}

std::vector<QString> TObject::GetMemberNames() const {
  std::vector<QString> names;
  for (const auto& [name, member] : GetClass().GetScriptMembers()) names.push_back(name);
  std::ranges::sort(names);
  return names;
}

bool TObject::TakesText(QStringView method, size_t argument) const {
  const TClassInfo::TMember* const member = GetClass().FindScriptMember(method);
  if (!member || !member->Method) return false;
  const auto parameters = member->Method->GetParameters();
  return argument < parameters.size() && parameters[argument].Kind == TValueKind::Text;
}

}  // namespace Tarvo
