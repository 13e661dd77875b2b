#pragma once

namespace Tarvo {

// The tools of the SDK that the package does not offer by itself, with their pages.
void RegisterSDKTools();

}  // namespace Tarvo
