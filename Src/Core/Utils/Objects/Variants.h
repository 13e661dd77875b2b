// Helpers on variants.
#pragma once

#include "Utils/Objects/Variant.h"

namespace Tarvo {

qint32 VarToInt(const TVariant& value);  // 0 for Null

class TVariantUtils {
 public:
  static bool VarIsEmptyOrNull(const TVariant& value) { return value.IsEmptyOrNull(); }
  static bool VarCanConvertToString(const TVariant& value);
  // The name of an automation type code, of which only the low 12 bits count.
  static QString VarTypeName(int type);
};

class TValueUtils {
 public:
  // The file form of a value; empty for objects and for nothing. An array raises.
  static QString ValueToString(const TVariant& value);
};

}  // namespace Tarvo
