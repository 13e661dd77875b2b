#include "Options/General.h"

#include "Options/Service.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQVariableOptions::Describe(TClass<TKQVariableOptions, TKQOptionsObject>& c) {
  using T = TKQVariableOptions;
  c.Title("Variables");
  c.Property("VariablesEditDlgProjectWidth", &T::GetVariablesEditDlgProjectWidth,
             &T::SetVariablesEditDlgProjectWidth);
  c.Property("VariablesEditDlgSystemWidth", &T::GetVariablesEditDlgSystemWidth,
             &T::SetVariablesEditDlgSystemWidth);
  c.Property("VariablesEditDlgCommentPos", &T::GetVariablesEditDlgCommentPos,
             &T::SetVariablesEditDlgCommentPos);
  c.Property("EnableVariableLookup", &T::GetEnableVariableLookup, &T::SetEnableVariableLookup);
  c.Property("ResetVarsOnRunSelected", &T::GetResetVarsOnRunSelected, &T::SetResetVarsOnRunSelected);
  c.Property("ResetVarsOnRunSelectedAndChild", &T::GetResetVarsOnRunSelectedAndChild,
             &T::SetResetVarsOnRunSelectedAndChild);
  c.Property("ResetVarsOnRunFromCurrent", &T::GetResetVarsOnRunFromCurrent, &T::SetResetVarsOnRunFromCurrent);
  c.Property("ShowCurrentValueInToolTips", &T::GetShowCurrentValueInTooltips,
             &T::SetShowCurrentValueInTooltips);
  c.Property("VariableLookupListTypes", &T::GetVariableLookupListTypes, &T::SetVariableLookupListTypes);
}

void TKQValidateOptions::Describe(TClass<TKQValidateOptions, TKQOptionsObject>& c) {
  using T = TKQValidateOptions;
  c.Title("Validation");
  c.Property("AutoValidation", &T::GetAutoValidation, &T::SetAutoValidation);
  c.Property("ValidateOnRun", &T::GetValidateOnRun, &T::SetValidateOnRun);
  c.Property("ValidateOnRunSel", &T::GetValidateOnRunSel, &T::SetValidateOnRunSel);
  c.Property("ValidateOnRunFrom", &T::GetValidateOnRunFrom, &T::SetValidateOnRunFrom).NotStored();
}

void TKQScriptDebuggerOptions::Describe(TClass<TKQScriptDebuggerOptions, TKQOptionsObject>& c) {
  using T = TKQScriptDebuggerOptions;
  c.Title("Script Options").Help("How scripts run.");
  c.Property("EnableScriptDebugging", &T::GetScriptDebugging, &T::SetScriptDebugging)
      .RenamedFrom("DebugDisplayScriptError")
      .Alias("ScriptDebugging");
  c.Property("OptionExplicit", &T::GetOptionExplicit, &T::SetOptionExplicit)
      .Help("VBScript: a variable that no Dim declares is an error");
  c.Property("PythonLibraryDir", &T::GetPythonLibraryDir, &T::SetPythonLibraryDir)
      .Help("A folder with modules for scripts in Python");
  c.Property("AddVariablesToGlobalScope", &T::GetAddVariablesToGlobalScope, &T::SetAddVariablesToGlobalScope)
      .Help("Scripts know variables by their names, without ORVariables");
}

std::shared_ptr<TKQVariableOptions> VariableOptions() { return FindOptions<TKQVariableOptions>(); }
std::shared_ptr<TKQValidateOptions> ValidateOptions() { return FindOptions<TKQValidateOptions>(); }
std::shared_ptr<TKQScriptDebuggerOptions> ScriptOptions() { return FindOptions<TKQScriptDebuggerOptions>(); }

}  // namespace Tarvo
