#include "VariableLookup/ExpressionEngine.h"

#include "Utils/Text.h"
#include "VariableLookup/Interfaces.h"
#include "Variables/AntiRecursion.h"
#include "Variables/Exceptions.h"
#include "Variables/Utils.h"

namespace Tarvo {

namespace {

QString ToText(const TVariant& value) { return FormatValue(TVariableType::btVariant, {}, value); }

}  // namespace

TExpressionEngine::TExpressionEngine(TVariableNamespace& variableNamespace, IKQProject* project,
                                     const TExpansionMode& mode)
    : FMode(mode), FResolver{variableNamespace, project, [this](const IVariable& variable) -> TVariant {
                               const bool isMasked = FMode.MaskPasswords && variable.GetIsPassword();
                               return isMasked ? TVariant(u"****"_s) : ReadVariable(variable, false);
                             }} {}

QString TExpressionEngine::ExpandExpression(const QString& text, bool raiseExceptions) {
  if (!text.contains(u'%') && !text.contains(u'$')) return text;
  const TExpansion expansion = TryExpand(text);
  if (raiseExceptions && !expansion.Error.isEmpty()) throw EInvalidExpressionException(expansion.Error);
  return expansion.Object ? ToText(expansion.Object->GetValue()) : expansion.Text;
}

TExpressionEngine::TExpansion TExpressionEngine::TryExpand(const QString& text) {
  TExpansion expansion;
  try {
    const TParsedText parsed = ParseReferences(text, FResolver, FMode.Options);
    for (const QString& error : parsed.Errors)
      expansion.Error += expansion.Error.isEmpty() ? error : u'|' + error;

    qsizetype end = 0;
    expansion.Text.reserve(2 * text.size());
    for (const TReference& reference : parsed.References) {
      for (const TFunctionCall& call : reference.Calls) SetParameters(call);
      if (reference.Descriptor && !reference.Variable && reference.Begin == 0 &&
          reference.End == text.size()) {
        expansion.Object = reference.Descriptor;
        return expansion;
      }
      expansion.Text += QStringView(text).sliced(end, reference.Begin - end);
      expansion.Text += ValueOf(reference);
      end = reference.End;
    }
    expansion.Text += QStringView(text).sliced(end);
    return expansion;
  } catch (const EException& error) {
    return {.Error = error.GetMessage()};
  }
}

QString TExpressionEngine::ValueOf(const TReference& reference) {
  if (reference.Descriptor) return ToText(reference.Descriptor->GetValue());
  if (reference.Variable) return ValueOf(*reference.Variable, reference.UseDefault, reference.ExpandValue);
  return reference.Text;
}

QString TExpressionEngine::ValueOf(const IVariable& variable, bool useDefault, bool expandValue) {
  if (FMode.MaskPasswords && variable.GetIsPassword()) return u"*****"_s;
  const TVariant value = ReadVariable(variable, useDefault);
  if (value.GetKind() != TVariant::TKind::Text)
    return variable.GetIsMacro() ? ToText(value)
                                 : FormatValue(variable.GetVariableType(), variable.GetFormatString(), value);
  if (!expandValue) return value.ToText();

  const TVariableAntiRecursion mark(variable, u"Recursive Variable reference found : ");
  try {
    return ExpandExpression(value.ToText(), true);
  } catch (const EInvalidExpressionException&) {
    if (!variable.GetIsPassword()) throw;
    throw EVariableException(u"The references in the value of this variable cannot be expanded : "_s +
                             variable.GetName());
  }
}

// References in a text are not expanded yet, but a macro is computed.
TVariant TExpressionEngine::ReadVariable(const IVariable& variable, bool useDefault) {
  const TVariableType type = variable.GetVariableType();
  const bool isText = type == TVariableType::btString || type == TVariableType::btPassword;
  const auto expand = [this](const QString& text) { return ExpandExpression(text, true); };
  if (variable.GetIsMacro()) {
    const TVariant value = variable.ComputeDefault(expand);
    if (!FMode.MaskPasswords) variable.ExportToEnvironment(value);
    return value;
  }
  if (useDefault || FMode.Defaults)
    return isText || type == TVariableType::btVariant ? TVariant(variable.GetDefaultValue())
                                                      : variable.ComputeDefault(expand);
  return isText ? TVariant(variable.GetAsString()) : variable.GetAsVariant();
}

// An argument of no pieces ends the list.
void TExpressionEngine::SetParameters(const TFunctionCall& call) {
  const TExpansionLevel level;
  std::vector<QString> parameters;
  for (const std::vector<TReference>& argument : call.Arguments) {
    if (argument.empty()) break;
    QString& parameter = parameters.emplace_back();
    for (const TReference& piece : argument) {
      for (const TFunctionCall& inner : piece.Calls) SetParameters(inner);
      parameter += ValueOf(piece);
    }
  }
  call.Function->SetParameters(parameters);
}

}  // namespace Tarvo
