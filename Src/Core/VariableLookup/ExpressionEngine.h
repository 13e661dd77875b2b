#pragma once

#include "VariableLookup/Parser.h"

namespace Tarvo {

// How an expansion gives values.
struct TExpansionMode {
  bool Defaults = false;       // the default values of variables, not the current ones
  bool MaskPasswords = false;  // asterisks for the values of password variables
  TExpressionExpanderOptions Options;
};

// Expands texts for one caller: finds the references, reads what they refer to and puts it in their place.
// The values of variables may hold references again.
class TExpressionEngine {
 public:
  TExpressionEngine(TVariableNamespace& variableNamespace, IKQProject* project, const TExpansionMode& mode);
  TExpressionEngine(const TExpressionEngine&) = delete;
  TExpressionEngine& operator=(const TExpressionEngine&) = delete;

  // A text with errors raises EInvalidExpressionException, or gives the best that can be made of it.
  TMarkedText ExpandExpression(const QString& text, bool raiseExceptions);

 private:
  struct TExpansion {
    TMarkedText Text;
    QString Error, Quoted;                // see EInvalidExpressionException
    std::shared_ptr<IDescriptor> Object;  // in place of the text: an object or member that was all of it
  };

  TExpansion TryExpand(const QString& text);
  TMarkedText ValueOf(const TReference& reference);
  TMarkedText ValueOf(const IVariable& variable, bool useDefault, bool expandValue);
  TMarkedText ExpandValue(const QString& text);
  TVariant ReadVariable(const IVariable& variable, bool useDefault);
  TVariant ReadMacro(const IVariable& variable);
  TVariant MaskSecrets(const TVariant& value) const;
  void SetParameters(const TFunctionCall& call);

  const TExpansionMode FMode;
  const TVariableLookupResolver FResolver;
  QString FExpandedVariable;      // the name of the one whose value is the text; none for that of the caller
  std::vector<QString> FSecrets;  // passwords that have been read, and texts that functions made of them
};

// The text with asterisks in the place of secrets, but for those so short that they are found everywhere.
QString MaskTexts(const QString& text, const std::vector<QString>& secrets);

}  // namespace Tarvo
