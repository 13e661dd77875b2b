#pragma once

#include "Packages/ActionDef.h"
#include "Packages/UserActions/Backend.h"

namespace Tarvo {

void RegisterUserActions();

// What makes the implementations of that kind; none when this process cannot run them.
TCustomActionBackendFactory CustomActionBackend(TKQUserActionImplType type);
// To be called before packages are loaded.
void RegisterCustomActionBackend(TKQUserActionImplType type, TCustomActionBackendFactory factory);

}  // namespace Tarvo
