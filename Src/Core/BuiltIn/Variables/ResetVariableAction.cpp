#include "BuiltIn/Variables/ResetVariableAction.h"

#include "BuiltIn/VariableReference.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQResetVariableAction::Describe(TClass<TKQResetVariableAction, TKQAction>& c) {
  c.StoredAs("action.variable.reset").Title("Reset Variable to Default");
  c.Property("KQVariable", &TKQResetVariableAction::FKQVariable).OfType("TVariableName");
}

QString TKQResetVariableAction::GetFormattedDescription() const {
  return Format(u"Reset variable %s to default", FKQVariable);
}

bool TKQResetVariableAction::Execute() {
  try {
    if (!IsVariableDefined(FKQVariable))
      throw EException(Format(u"Variable %s is not defined or in scope.", FKQVariable));
    CheckIsNoMacro(*this, FKQVariable);
    SetVariable(FKQVariable, GetVariableDefaultValue(FKQVariable));
    return true;
  } catch (const std::exception&) {
    const QString message = CurrentExceptionMessage();
    LogError(u"An error occured. The variable could not reset : "_s);
    LogError(message);
    return false;
  }
}

}  // namespace Tarvo
