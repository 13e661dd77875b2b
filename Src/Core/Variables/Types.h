#pragma once

#include "Utils/Enums.h"

namespace Tarvo {

// Where a variable lives; a lookup goes from the innermost scope outwards.
enum class TVariableScope { vtLocal, vtParameters, vtProject, vtSystem, vtEnvironment, vtInvalid };
using TVariableScopes = TSet<TVariableScope>;

enum class TVariableType { btVariant, btString, btInteger, btDouble, btDateTime, btBoolean, btPassword };
using TVariableTypes = TSet<TVariableType>;

class TVariableTypeHelper {
 public:
  static QString Name(TVariableType type);  // "String" for btString
};

}  // namespace Tarvo
