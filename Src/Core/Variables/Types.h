#pragma once

#include "Utils/Enums.h"

namespace Tarvo {

// Where a variable lives; a lookup goes from the innermost scope outwards.
enum class TVariableScope { vtLocal, vtParameters, vtProject, vtSystem, vtEnvironment, vtInvalid };
using TVariableScopes = TSet<TVariableScope>;

}  // namespace Tarvo
