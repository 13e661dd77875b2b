// The door to the expression language: texts with references become plain texts. See Parser.h for what can be
// written.
#pragma once

#include "VariableLookup/Parser.h"

namespace Tarvo {

// Variables are looked up from the namespace outwards, objects in the project, if there is one.
//
// Where exceptions are not to be raised, what cannot be expanded stays more or less as it is, and a value
// that cannot be computed leaves the whole text empty. A text that is nothing but a member of an object
// raises in any case what that member raises.
class TExpressionExpander {
 public:
  struct TPasswords {
    std::vector<QString> Values;
    bool CanChange = false;  // also while TVariableNamespace::GetPasswordChanges stays the same
  };

  static QString ExpandExpression(IKQProject* project, TVariableNamespace* variableNamespace,
                                  const QString& value, bool raiseExceptions);
  // For a text that goes into a variable: with marks on what is data.
  static TMarkedText ExpandMarked(IKQProject* project, TVariableNamespace* variableNamespace,
                                  const QString& value, bool raiseExceptions);
  // With the default values of all variables.
  static QString ExpandExpressionDefault(IKQProject* project, TVariableNamespace* variableNamespace,
                                         const QString& value, bool raiseExceptions);
  // For people to read: no password that can be seen from the namespace is left in the text.
  static QString SafeExpandExpression(IKQProject* project, TVariableNamespace* variableNamespace,
                                      const QString& value, bool raiseExceptions);
  // A text that was made in another way, likewise without passwords.
  static QString MaskPasswords(IKQProject* project, TVariableNamespace& variableNamespace,
                               const QString& text);
  static TPasswords GetPasswords(IKQProject* project, TVariableNamespace& variableNamespace);
  static QString ExpandExpressionWithOptions(const TExpressionExpanderOptions& options, IKQProject* project,
                                             TVariableNamespace* variableNamespace, const QString& value,
                                             bool raiseExceptions);
};

}  // namespace Tarvo
