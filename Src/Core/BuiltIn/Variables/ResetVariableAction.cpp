#include "BuiltIn/Variables/ResetVariableAction.h"

#include "Utils/Objects/ClassTable.h"
#include "Variables/Namespace.h"
#include "Variables/Utils.h"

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

bool TKQResetVariableAction::Execute() {
  return Attempt(u"An error occured. The variable could not reset : "_s, [this] {
    CheckVariable(FKQVariable);
    SetVariable(FKQVariable,
                ReadDefaultValue(*GetVariableNameSpace()->ResolveVariable(FKQVariable),
                                 [this](const QString& text) { return ExpandMarked(text, true); }));
  });
}

}  // namespace Tarvo
