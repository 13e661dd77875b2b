#pragma once

#include <array>

#include "Packages/ActionDef.h"
#include "Packages/UserActions/Backend.h"

namespace Tarvo {

void RegisterUserActions();

// What makes the implementations of action types, by their kind (TKQUserActionImplType). Hosts set the table
// before they load packages: types of a kind that has nothing there are not offered to people, and do not
// run.
std::array<TCustomActionBackendFactory, 4>& CustomActionClasses();

}  // namespace Tarvo
