#include "Options/StringExpand.h"

#include "VariableLookup/ExpressionExpander.h"
#include "Variables/GlobalNamespaceManager.h"

namespace Tarvo {

namespace {

// Copies of the global namespaces, the predefined variables inside the environment.
struct TGlobalVariables {
  std::shared_ptr<TVariableNamespace> Environment, Application;

  TGlobalVariables() {
    const auto& manager = GlobalVariableNamespaces();
    Environment = manager.GetEnvironmentVariableNamespace()->ThreadSafeClone();
    Application = manager.GetSystemVariableNamespace()->ThreadSafeClone();
    Application->SetParentNamespace(Environment);
  }
};

}  // namespace

QString TOptionStringExpand::ExpandString(const QString& value, bool raiseExceptions) const {
  if (value.isEmpty()) return {};
  const TGlobalVariables variables;
  return TExpressionExpander::ExpandExpression(nullptr, variables.Application.get(), value, raiseExceptions);
}

QString TOptionStringExpand::ExpandStringWithDefaultValues(const QString& value, bool raiseExceptions) const {
  if (value.isEmpty()) return {};
  const TGlobalVariables variables;
  return TExpressionExpander::ExpandExpressionDefault(nullptr, variables.Application.get(), value,
                                                      raiseExceptions);
}

std::vector<std::shared_ptr<IVariable>> TOptionStringExpand::GetVariablesList(
    const TVariableFilter& filter) const {
  const TGlobalVariables variables;
  return ListVariables(*variables.Application, filter);
}

TStringList TOptionStringExpand::GetVariablesNameDefaultValuePairs() const {
  TStringList lines;
  for (const auto& variable : GetVariablesList({})) {
    const QString value = variable->GetIsPassword() ? u"*****"_s : variable->GetDefaultValue();
    lines.AddSorted(variable->GetName() + u'=' + value);
  }
  return lines;
}

}  // namespace Tarvo
