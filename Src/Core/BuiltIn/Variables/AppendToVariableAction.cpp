#include "BuiltIn/Variables/AppendToVariableAction.h"

#include "Actions/Secrets.h"
#include "Actions/ValidationErrors.h"
#include "Utils/Objects/ClassTable.h"
#include "Variables/Namespace.h"

namespace Tarvo {

void TAppendToVariableAction::Describe(TClass<TAppendToVariableAction, TKQAction>& c) {
  c.StoredAs("action.variable.append")
      .Title("Append To Variable")
      .Help("Appends a text to the value of a variable.")
      .HelpPage("Plugins\\AppendVariable.html");
  c.Property("SeparateWithCRLF", &TAppendToVariableAction::FSeparateWithCRLF).NotStored().NotShown();
  c.Property("SeparateWithTAB", &TAppendToVariableAction::FSeparateWithTAB).NotStored().NotShown();
  c.Property("TheVariable", &TAppendToVariableAction::FVariableName)
      .OfType("TVariableName")
      .NotStored()
      .NotShown();
  c.Property("ExpandVariables", &TAppendToVariableAction::FExpandVariables)
      .Default(true)
      .Help("Replaces references to variables in the text by their values");
  c.Property("NewValue", &TAppendToVariableAction::FNewValue)
      .Secret(&TAppendToVariableAction::IsSecret)
      .Help("The text to append");
  c.Property("VariableName", &TAppendToVariableAction::FVariableName)
      .OfType("TVariableName")
      .Help("The name of the variable");
  c.Property("Separator", &TAppendToVariableAction::FSeparator)
      .Default(TAppendSeparator::sepNone)
      .Help("What stands between the old value and the new text");
}

QString TAppendToVariableAction::GetFormattedDescription() const {
  return Format(u"%s[%s]", GetActionName(), FVariableName);
}

bool TAppendToVariableAction::IsSecret() const {
  return GetVariableType(FVariableName) == TVariableType::btPassword;
}

void TAppendToVariableAction::Loaded() {
  TKQAction::Loaded();
  if (FSeparateWithCRLF)
    FSeparator = TAppendSeparator::sepCRLF;
  else if (FSeparateWithTAB)
    FSeparator = TAppendSeparator::sepTab;
}

bool TAppendToVariableAction::Validate(TKQActionValidationError& errors) {
  if (FVariableName.isEmpty()) errors.AddError(u"VariableName"_s, u"No variable Selected"_s);
  if (FNewValue.isEmpty()) errors.AddError(u"Text to Append"_s, u"No text provided."_s);
  return !FVariableName.isEmpty() && !FNewValue.isEmpty();
}

bool TAppendToVariableAction::Execute() {
  const QString heading = Format(u"Unable to Append to Variable : %s to : %s", FVariableName,
                                 IsSecret() ? u"*****"_s : FNewValue);
  return Attempt(heading, [this] {
    constexpr QStringView separators[] = {u"", u"\r\n", u"\t"};
    if (FVariableName.isEmpty()) throw EException(u"No Variable specified"_s);
    CheckVariable(FVariableName);
    const TMarkedText text = !FExpandVariables ? FNewValue
                             : IsSecret()      ? ExpandSecret(*this, u"Text to Append"_s, FNewValue)
                                               : ExpandMarked(FNewValue, true);
    GetVariableNameSpace()->AppendToVariable(FVariableName, separators[size_t(FSeparator)].toString(), text);
    LogSuccess(u"Value appended to variable : "_s + FVariableName);
  });
}

}  // namespace Tarvo
