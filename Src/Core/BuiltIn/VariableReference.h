#pragma once

#include <QString>

namespace Tarvo {

class TKQAction;

// The name of a variable, when the text is nothing but a reference to one: "%NAME%" or "$(NAME)". Else empty.
QString GetReferencedVariable(const QString& text);

// Raises for a macro, which has no value of its own that could be set.
void CheckIsNoMacro(const TKQAction& action, const QString& name);

}  // namespace Tarvo
