#include "VariableLookup/StringExpand.h"

#include <algorithm>

#include "Variables/Namespace.h"

namespace Tarvo {

namespace {

constexpr TVariableScopes EditableScopes = {TVariableScope::vtLocal, TVariableScope::vtParameters,
                                            TVariableScope::vtProject, TVariableScope::vtEnvironment};

bool Passes(const IVariable& variable, const TVariableFilter& filter) {
  if (!filter.Types.IsEmpty() && !filter.Types.Contains(variable.GetVariableType())) return false;
  if (!filter.UpdatableOnly) return true;
  const TVariableScopes scopes = filter.Scopes.IsEmpty() ? EditableScopes : filter.Scopes;
  return scopes.Contains(variable.GetVariableScope()) && !variable.GetIsMacro();
}

}  // namespace

std::vector<std::shared_ptr<IVariable>> ListVariables(const TVariableNamespace& variableNamespace,
                                                      const TVariableFilter& filter) {
  auto variables = variableNamespace.AllVariables();
  std::erase_if(variables, [&](const auto& variable) { return !Passes(*variable, filter); });
  return variables;
}

}  // namespace Tarvo
