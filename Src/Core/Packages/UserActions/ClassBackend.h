#pragma once

#include "Packages/UserActions/Backend.h"

namespace Tarvo {

// Action types that a native class implements, such as TRunProgram or one of a plug-in.
std::shared_ptr<ICustomActionBackend> CreateClassBackend(
    TKQAction& action, const std::shared_ptr<const TKQUserActionPackageDef>& package,
    const TKQUserActionDef& definition);

}  // namespace Tarvo
