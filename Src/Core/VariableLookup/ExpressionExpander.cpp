#include "VariableLookup/ExpressionExpander.h"

#include "Utils/Text.h"
#include "VariableLookup/ExpressionEngine.h"
#include "VariableLookup/Interfaces.h"
#include "Variables/Namespace.h"

namespace Tarvo {

namespace {

// Passwords also arrive through other variables, which hold them since they were set. They go from a text
// both as they stand in their variable and as a reference to it gives them.
QString MaskPasswords(QString text, TVariableNamespace& variableNamespace, IKQProject* project) {
  std::vector<QString> passwords;
  for (const auto& variable : variableNamespace.AllPasswords()) {
    const QString value = variable->GetAsString();
    passwords.push_back(value);
    passwords.push_back(TExpressionEngine(variableNamespace, project, {}).ExpandExpression(value, false));
  }
  return MaskTexts(std::move(text), std::move(passwords));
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
                                           QString text) {
  return Tarvo::MaskPasswords(std::move(text), variableNamespace, project);
}

}  // namespace Tarvo
