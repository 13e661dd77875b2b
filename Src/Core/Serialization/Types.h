// Generations of project files.
#pragma once

#include "Utils/Enums.h"

namespace Tarvo {

enum class TProjectFileVersion { pfInvalid, or1, or2, or3, or4, or5 };

}  // namespace Tarvo
