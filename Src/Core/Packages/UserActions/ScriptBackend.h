#pragma once

#include "Packages/UserActions/Backend.h"

namespace Tarvo {

// Action types that consist of scripts: each operation is the script of a fixed name.
std::shared_ptr<ICustomActionBackend> CreateScriptBackend(
    TKQAction& action, const std::shared_ptr<const TKQUserActionPackageDef>& package,
    const TKQUserActionDef& definition);

}  // namespace Tarvo
