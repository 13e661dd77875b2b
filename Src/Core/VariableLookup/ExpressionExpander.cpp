#include "VariableLookup/ExpressionExpander.h"

#include "Utils/Text.h"
#include "VariableLookup/ExpressionEngine.h"
#include "VariableLookup/Interfaces.h"
#include "Variables/Namespace.h"

namespace Tarvo {

namespace {

QString MaskPasswords(const QString& text, TVariableNamespace& variableNamespace, IKQProject* project) {
  return MaskTexts(text, TExpressionExpander::GetPasswords(project, variableNamespace));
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
std::vector<QString> TExpressionExpander::GetPasswords(IKQProject* project,
                                                       TVariableNamespace& variableNamespace) {
  std::vector<QString> passwords;
  for (const auto& variable : variableNamespace.AllPasswords()) {
    try {
      passwords.push_back(variable->GetAsString());
      TExpressionEngine engine(variableNamespace, project, {});
      passwords.push_back(engine.ExpandExpression(passwords.back(), false));
    } catch (const std::exception&) {
      // One without a value gives nothing away.
    }
  }
  return passwords;
}

}  // namespace Tarvo
