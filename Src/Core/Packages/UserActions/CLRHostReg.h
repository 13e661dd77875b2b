#pragma once

namespace Tarvo {

// Lets this process run action types that .NET assemblies implement. Hosts call it before they load packages.
// Raises when there is no framework for that; all else works then. The runtime itself starts with the first
// of these actions.
void KQRegister();

}  // namespace Tarvo
