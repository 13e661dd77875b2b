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

TMarkedText Expand(IKQProject* project, TVariableNamespace* variableNamespace, const QString& value,
                   bool raiseExceptions, const TExpansionMode& mode) {
  Assert(variableNamespace != nullptr, "Need a variable namespace");
  try {
    const TMarkedText expanded =
        TExpressionEngine(*variableNamespace, project, mode).ExpandExpression(value, raiseExceptions);
    return mode.MaskPasswords ? MaskPasswords(expanded.GetText(), *variableNamespace, project) : expanded;
  } catch (const EInvalidExpressionException& error) {
    const QString& quoted = error.GetQuoted();
    if (MaskPasswords(quoted, *variableNamespace, project) != quoted)
      throw EInvalidExpressionException::WithoutQuotation();
    throw EInvalidExpressionException(MaskPasswords(error.GetMessage(), *variableNamespace, project), quoted);
  }
}

}  // namespace

QString TExpressionExpander::ExpandExpression(IKQProject* project, TVariableNamespace* variableNamespace,
                                              const QString& value, bool raiseExceptions) {
  return ExpandMarked(project, variableNamespace, value, raiseExceptions).GetText();
}

TMarkedText TExpressionExpander::ExpandMarked(IKQProject* project, TVariableNamespace* variableNamespace,
                                              const QString& value, bool raiseExceptions) {
  return Expand(project, variableNamespace, value, raiseExceptions, {});
}

QString TExpressionExpander::ExpandExpressionDefault(IKQProject* project,
                                                     TVariableNamespace* variableNamespace,
                                                     const QString& value, bool raiseExceptions) {
  return Expand(project, variableNamespace, value, raiseExceptions, {.Defaults = true}).GetText();
}

QString TExpressionExpander::SafeExpandExpression(IKQProject* project, TVariableNamespace* variableNamespace,
                                                  const QString& value, bool raiseExceptions) {
  return Expand(project, variableNamespace, value, raiseExceptions, {.MaskPasswords = true}).GetText();
}

QString TExpressionExpander::ExpandExpressionWithOptions(const TExpressionExpanderOptions& options,
                                                         IKQProject* project,
                                                         TVariableNamespace* variableNamespace,
                                                         const QString& value, bool raiseExceptions) {
  return Expand(project, variableNamespace, value, raiseExceptions, {.Options = options}).GetText();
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
      const TMarkedText text = variable->GetAsText();
      const QString value = text.GetText();
      const QString expanded =
          text.Expand([&](const QString& piece) {
                return TExpressionEngine(variableNamespace, project, {}).ExpandExpression(piece, false);
              })
              .GetText();
      passwords.Values.insert(passwords.Values.end(), {value, expanded});
      passwords.CanChange |= variable->GetIsMacro() || expanded != value;
    } catch (const std::exception&) {
      passwords.CanChange = true;  // one without a value gives nothing away
    }
  }
  return passwords;
}

}  // namespace Tarvo
