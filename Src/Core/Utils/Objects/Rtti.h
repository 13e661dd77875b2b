// Properties as text, for callers that have to live with any property and any text.
#pragma once

#include "Utils/Objects/ClassInfo.h"

namespace Tarvo {

// Empty when there is no such property or reading it fails.
QString GetPropAsString(const TObject& object, const TPropertyInfo* property);

// Nothing when there is no such property. Only floating-point numbers and sets raise for a bad text.
void SetPropAsString(TObject& object, const TPropertyInfo* property, const QString& text);

}  // namespace Tarvo
