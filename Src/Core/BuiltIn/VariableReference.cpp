#include "BuiltIn/VariableReference.h"

#include "Actions/Base.h"
#include "Utils/RegularExpression.h"
#include "Variables/Namespace.h"

namespace Tarvo {

QString GetReferencedVariable(const QString& text) {
  static const TRegularExpression reference(uR"(^(?:%|\$\()([^%.!)]+)(?:%|\))$)"_s);
  return reference.Match(text).GetGroup(1).GetValue();
}

void CheckIsNoMacro(const TKQAction& action, const QString& name) {
  const auto variables = action.GetVariableNameSpace();
  const auto variable = variables ? variables->ResolveVariable(name) : nullptr;
  if (variable && variable->GetIsMacro())
    throw EException(Format(u"Variable %s is a macro and cannot be set.", name));
}

}  // namespace Tarvo
