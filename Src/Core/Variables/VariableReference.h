#pragma once

#include <QString>

namespace Tarvo {

// The name of a variable, when the text is nothing but a reference to one: "%NAME%", "%!NAME%" or "$(NAME)".
// Else empty.
QString GetReferencedVariable(const QString& text);

}  // namespace Tarvo
