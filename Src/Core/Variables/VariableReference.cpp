#include "Variables/VariableReference.h"

#include "Utils/Objects/MarkedText.h"
#include "Utils/RegularExpression.h"

namespace Tarvo {

QString GetReferencedVariable(const QString& text) {
  if (!MayHoldReferences(text)) return {};
  static const TRegularExpression reference(uR"(^(?:%!?|\$\()([^%.!)]+)(?:%|\))$)"_s);
  return reference.Match(text).GetGroup(1).GetValue();
}

}  // namespace Tarvo
