#include "BuiltIn/Variables/ResetVariableAction.h"

#include "Utils/Objects/ClassTable.h"
#include "VariableLookup/Interfaces.h"
#include "Variables/Namespace.h"

namespace Tarvo {

void TKQResetVariableAction::Describe(TClass<TKQResetVariableAction, TKQAction>& c) {
  c.StoredAs("action.variable.reset")
      .Title("Reset Variable to Default")
      .Help("Sets a variable to its default value.")
      .HelpPage("ResetVariable.html", 5250);
  c.Property("KQVariable", &TKQResetVariableAction::FKQVariable)
      .OfType("TVariableName")
      .Help("The name of the variable");
}

QString TKQResetVariableAction::GetFormattedDescription() const {
  return Format(u"Reset variable %s to default", FKQVariable);
}

// Computed where the variable is defined, as before the run: local variables here may have the same names.
bool TKQResetVariableAction::Execute() {
  return Attempt(u"An error occured. The variable could not reset : "_s, [this] {
    CheckVariable(FKQVariable);
    const auto variable = GetVariableNameSpace()->ResolveVariable(FKQVariable);
    const auto variables = variable->GetVariableNamespace();
    SetVariable(FKQVariable, variable->ComputeDefault(
                                 [&](const QString& text) { return ExpandDefaultIn(*variables, text); }));
  });
}

}  // namespace Tarvo
