#include "Utils/Objects/Rtti.h"

namespace Tarvo {

QString GetPropAsString(const TObject& object, const TPropertyInfo* property) {
  if (!property) return {};
  try {
    return property->GetText(object);
  } catch (const std::exception&) {
    return {};
  }
}

void SetPropAsString(TObject& object, const TPropertyInfo* property, const QString& text) {
  if (property) property->SetText(object, text);
}

}  // namespace Tarvo
