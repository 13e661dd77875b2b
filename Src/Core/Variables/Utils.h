#pragma once

#include "Utils/Variant.h"

namespace Tarvo {

// The value that a text stands for: a whole number of 32 bits, another number in its locale form, a Boolean,
// or the text itself. Whatever begins like a hexadecimal number stays text; what is no text is treated as its
// text.
TVariant CreateDefaultValue(const TVariant& value);

// The value as text by a format with one placeholder: %s, %d, %u, %x, %e, %f, %g, %n (with thousands
// separators) or %m (money), each with optional width and precision ("%-8.3d"). A date takes a pattern of
// FormatDateTime. Raises EVariableFormatException.
QString FormatValue(const QString& format, const TVariant& value);

}  // namespace Tarvo
