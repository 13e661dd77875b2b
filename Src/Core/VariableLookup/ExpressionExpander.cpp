#include "VariableLookup/ExpressionExpander.h"

#include "Utils/Text.h"
#include "VariableLookup/ExpressionEngine.h"
#include "VariableLookup/Interfaces.h"
#include "Variables/Namespace.h"

namespace Tarvo {

namespace {

QString MaskPasswords(const QString& text, TVariableNamespace& variableNamespace, IKQProject* project) {
  return MaskTexts(text, TExpressionExpander::GetPasswords(project, variableNamespace).Values);
}

QString Expand(IKQProject* project, TVariableNamespace* variableNamespace, const QString& value,
               bool raiseExceptions, const TExpansionMode& mode) {
  Assert(variableNamespace != nullptr, "Need a variable namespace");
  try {
    const QString expanded =
        TExpressionEngine(*variableNamespace, project, mode).ExpandExpression(value, raiseExceptions);
    return mode.MaskPasswords ? MaskPasswords(expanded, *variableNamespace, project) : expanded;
  } catch (const EInvalidExpressionException& error) {
    throw EInvalidExpressionException(MaskPasswords(error.GetMessage(), *variableNamespace, project));
  }
}

}  // namespace

bool TExpressionExpander::IsPlain(const QString& value) {
  return !value.contains(u'%') && !value.contains(u'$');
}

QString TExpressionExpander::ExpandExpression(IKQProject* project, TVariableNamespace* variableNamespace,
                                              const QString& value, bool raiseExceptions) {
  return Expand(project, variableNamespace, value, raiseExceptions, {});
}

QString TExpressionExpander::ExpandExpressionDefault(IKQProject* project,
                                                     TVariableNamespace* variableNamespace,
                                                     const QString& value, bool raiseExceptions) {
  return Expand(project, variableNamespace, value, raiseExceptions, {.Defaults = true});
}

QString TExpressionExpander::SafeExpandExpression(IKQProject* project, TVariableNamespace* variableNamespace,
                                                  const QString& value, bool raiseExceptions) {
  return Expand(project, variableNamespace, value, raiseExceptions, {.MaskPasswords = true});
}

QString TExpressionExpander::ExpandExpressionWithOptions(const TExpressionExpanderOptions& options,
                                                         IKQProject* project,
                                                         TVariableNamespace* variableNamespace,
                                                         const QString& value, bool raiseExceptions) {
  return Expand(project, variableNamespace, value, raiseExceptions, {.Options = options});
}

QString TExpressionExpander::MaskPasswords(IKQProject* project, TVariableNamespace& variableNamespace,
                                           const QString& text) {
  return Tarvo::MaskPasswords(text, variableNamespace, project);
}

// Both as they stand in their variables and as references to them give them.
TExpressionExpander::TPasswords TExpressionExpander::GetPasswords(IKQProject* project,
                                                                  TVariableNamespace& variableNamespace) {
  TPasswords passwords;
  for (const auto& variable : variableNamespace.AllPasswords()) {
    try {
      const QString value = variable->GetAsString();
      const QString expanded =
          TExpressionEngine(variableNamespace, project, {}).ExpandExpression(value, false);
      passwords.Values.insert(passwords.Values.end(), {value, expanded});
      passwords.CanChange |= variable->GetIsMacro() || variable->GetMakeEnv() || expanded != value;
    } catch (const std::exception&) {
      passwords.CanChange = true;  // one without a value gives nothing away
    }
  }
  return passwords;
}

}  // namespace Tarvo
