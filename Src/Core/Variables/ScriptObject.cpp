#include "Variables/ScriptObject.h"

#include <algorithm>
#include <array>

#include "Utils/Text.h"

namespace Tarvo {

namespace {

constexpr std::array<QStringView, 3> Methods = {u"GetVariable", u"GetVariableByIndex", u"GetCount"};

bool IsMethod(QStringView name) {
  return std::ranges::any_of(Methods, [&](QStringView method) { return SameAscii(method, name); });
}

const TVariant& OnlyArgument(std::span<TVariant> arguments) {
  if (arguments.size() != 1) throw EArgumentException(u"One argument is expected."_s);
  return arguments[0];
}

}  // namespace

std::shared_ptr<IVariable> TKQVariablesScriptObject::GetVariable(QStringView name) const {
  const auto variables = FNamespace.lock();
  auto variable = variables ? variables->ResolveVariable(name) : nullptr;
  if (!variable) throw EArgumentException(Format(u"Variable \"%s\" is not defined.", name));
  return variable;
}

std::vector<QString> TKQVariablesScriptObject::GetVariableNames() const {
  std::vector<QString> names;
  const auto variables = FNamespace.lock();
  if (!variables) return names;
  for (const auto& variable : variables->AllVariables(
           {TVariableScope::vtLocal, TVariableScope::vtParameters, TVariableScope::vtProject}))
    names.push_back(variable->GetName());
  return names;
}

TMemberKind TKQVariablesScriptObject::FindMember(QStringView name) const {
  if (IsMethod(name)) return TMemberKind::Method;
  const auto variables = FNamespace.lock();
  return variables && variables->IsVariableDefined(name) ? TMemberKind::Property : TMemberKind::None;
}

TVariant TKQVariablesScriptObject::Invoke(QStringView name, std::span<TVariant> arguments) {
  if (SameAscii(name, u"GetVariable")) return GetVariable(OnlyArgument(arguments).ToText())->GetAsVariant();
  if (SameAscii(name, u"GetCount")) return qint32(GetVariableNames().size());
  if (SameAscii(name, u"GetVariableByIndex")) {
    const std::vector<QString> names = GetVariableNames();
    const qint32 index = OnlyArgument(arguments).ToInteger();
    if (index < 0 || size_t(index) >= names.size())
      throw EArgumentException(Format(u"There is no variable with the index %d.", index));
    return names[index];
  }
  return GetVariable(name)->GetAsVariant();
}

void TKQVariablesScriptObject::Put(QStringView name, std::span<TVariant> arguments) {
  if (IsMethod(name)) throw EArgumentException(Format(u"%s cannot be set.", name));
  const auto variable = GetVariable(name);
  if (const auto variables = FNamespace.lock())
    variables->SetVariableValue(variable->GetName(), OnlyArgument(arguments));
}

std::vector<QString> TKQVariablesScriptObject::GetMemberNames() const {
  std::vector<QString> names = GetVariableNames();
  for (const QStringView method : Methods) names.push_back(method.toString());
  return names;
}

}  // namespace Tarvo
