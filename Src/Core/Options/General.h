// Options on variables, on validation and on scripts.
#pragma once

#include "Options/OptionsObject.h"
#include "Utils/Enums.h"

namespace Tarvo {

// What the completion list of editors offers.
enum class TKQVariableLookupListType {
  vsLocal,
  vsParameters,
  vsProject,
  vsSystem,
  vsEnvironment,
  vsPropertySet,
  vsFileSet,
  vsActionListParameters
};
using TKQVariableLookupListTypes = TSet<TKQVariableLookupListType>;

// How variables are edited, and which runs reset them first.
class TKQVariableOptions : public TKQOptionsObject {
 public:
  static void Describe(TClass<TKQVariableOptions, TKQOptionsObject>& c);
  TKQOptionType GetOptionType() const override { return TKQOptionType::ktUser; }
  QString GetOptionsCategory() const override { return u"Orvane"_s; }
  QString GetOptionKey() const override { return u"Variables"_s; }

  int GetVariablesEditDlgProjectWidth() const { return FVariablesEditDlgProjectWidth.Get(); }
  void SetVariablesEditDlgProjectWidth(int value) { Change(FVariablesEditDlgProjectWidth, value); }
  int GetVariablesEditDlgSystemWidth() const { return FVariablesEditDlgSystemWidth.Get(); }
  void SetVariablesEditDlgSystemWidth(int value) { Change(FVariablesEditDlgSystemWidth, value); }
  int GetVariablesEditDlgCommentPos() const { return FVariablesEditDlgCommentPos.Get(); }
  void SetVariablesEditDlgCommentPos(int value) { Change(FVariablesEditDlgCommentPos, value); }
  bool GetEnableVariableLookup() const { return FEnableVariableLookup.Get(); }
  void SetEnableVariableLookup(bool value) { Change(FEnableVariableLookup, value); }
  bool GetResetVarsOnRunSelected() const { return FResetVarsOnRunSelected.Get(); }
  void SetResetVarsOnRunSelected(bool value) { Change(FResetVarsOnRunSelected, value); }
  bool GetResetVarsOnRunSelectedAndChild() const { return FResetVarsOnRunSelectedAndChild.Get(); }
  void SetResetVarsOnRunSelectedAndChild(bool value) { Change(FResetVarsOnRunSelectedAndChild, value); }
  bool GetResetVarsOnRunFromCurrent() const { return FResetVarsOnRunFromCurrent.Get(); }
  void SetResetVarsOnRunFromCurrent(bool value) { Change(FResetVarsOnRunFromCurrent, value); }
  bool GetShowCurrentValueInTooltips() const { return FShowCurrentValueInTooltips.Get(); }
  void SetShowCurrentValueInTooltips(bool value) { Change(FShowCurrentValueInTooltips, value); }
  TKQVariableLookupListTypes GetVariableLookupListTypes() const { return FVariableLookupListTypes.Get(); }
  void SetVariableLookupListTypes(TKQVariableLookupListTypes value) {
    Change(FVariableLookupListTypes, value);
  }

 private:
  using enum TKQVariableLookupListType;

  TGuarded<int> FVariablesEditDlgProjectWidth{0};
  TGuarded<int> FVariablesEditDlgSystemWidth{0};
  TGuarded<int> FVariablesEditDlgCommentPos{85};
  TGuarded<bool> FEnableVariableLookup{true};
  TGuarded<bool> FResetVarsOnRunSelected{true};
  TGuarded<bool> FResetVarsOnRunSelectedAndChild{true};
  TGuarded<bool> FResetVarsOnRunFromCurrent{true};
  TGuarded<bool> FShowCurrentValueInTooltips{false};
  TGuarded<TKQVariableLookupListTypes> FVariableLookupListTypes{TKQVariableLookupListTypes{
      vsLocal, vsProject, vsSystem, vsEnvironment, vsPropertySet, vsFileSet, vsActionListParameters}};
};

// When actions are validated.
class TKQValidateOptions : public TKQOptionsObject {
 public:
  static void Describe(TClass<TKQValidateOptions, TKQOptionsObject>& c);
  TKQOptionType GetOptionType() const override { return TKQOptionType::ktUser; }
  QString GetOptionsCategory() const override { return u"Orvane"_s; }
  QString GetOptionKey() const override { return u"Validation"_s; }

  bool GetAutoValidation() const { return FAutoValidation.Get(); }
  void SetAutoValidation(bool value) { Change(FAutoValidation, value); }
  bool GetValidateOnRun() const { return FValidateOnRun.Get(); }
  void SetValidateOnRun(bool value) { Change(FValidateOnRun, value); }
  bool GetValidateOnRunSel() const { return FValidateOnRunSel.Get(); }
  void SetValidateOnRunSel(bool value) { Change(FValidateOnRunSel, value); }
  bool GetValidateOnRunFrom() const { return FValidateOnRunFrom.Get(); }
  void SetValidateOnRunFrom(bool value) { Change(FValidateOnRunFrom, value); }

 private:
  TGuarded<bool> FAutoValidation{true};
  TGuarded<bool> FValidateOnRun{true};
  TGuarded<bool> FValidateOnRunSel{true};
  TGuarded<bool> FValidateOnRunFrom{true};
};

// How scripts run.
class TKQScriptDebuggerOptions : public TKQOptionsObject {
 public:
  static void Describe(TClass<TKQScriptDebuggerOptions, TKQOptionsObject>& c);
  TKQOptionType GetOptionType() const override { return TKQOptionType::ktUser; }
  QString GetOptionsCategory() const override { return u"Orvane"_s; }
  QString GetOptionKey() const override { return u"Scripting"_s; }
  QString GetOldVersionOptionKey() const override { return u"Orvane_General"_s; }

  bool GetScriptDebugging() const { return FScriptDebugging.Get(); }
  void SetScriptDebugging(bool value) { Change(FScriptDebugging, value); }
  bool GetOptionExplicit() const { return FOptionExplicit.Get(); }
  void SetOptionExplicit(bool value) { Change(FOptionExplicit, value); }
  QString GetPythonLibraryDir() const { return FPythonLibraryDir.Get(); }
  void SetPythonLibraryDir(const QString& value) { Change(FPythonLibraryDir, value); }
  bool GetAddVariablesToGlobalScope() const { return FAddVariablesToGlobalScope.Get(); }
  void SetAddVariablesToGlobalScope(bool value) { Change(FAddVariablesToGlobalScope, value); }

 private:
  TGuarded<bool> FScriptDebugging{true};
  TGuarded<bool> FOptionExplicit{false};
  TGuarded<QString> FPythonLibraryDir;
  TGuarded<bool> FAddVariablesToGlobalScope{true};
};

// The live options, or none when the host has not registered them.
std::shared_ptr<TKQVariableOptions> VariableOptions();
std::shared_ptr<TKQValidateOptions> ValidateOptions();
std::shared_ptr<TKQScriptDebuggerOptions> ScriptOptions();

}  // namespace Tarvo
