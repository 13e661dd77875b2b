#include "BuiltIn/VariableReference.h"

#include "Utils/RegularExpression.h"
#include "VariableLookup/ExpressionExpander.h"

namespace Tarvo {

QString GetReferencedVariable(const QString& text) {
  if (TExpressionExpander::IsPlain(text)) return {};
  static const TRegularExpression reference(uR"(^(?:%|\$\()([^%.!)]+)(?:%|\))$)"_s);
  return reference.Match(text).GetGroup(1).GetValue();
}

}  // namespace Tarvo
