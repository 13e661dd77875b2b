// The stack of the calling thread.
#pragma once

#include <cstddef>

namespace Tarvo::Platform {

// How many bytes calls can still take. Interpreters ask before they go deeper, since running out ends the
// process.
size_t GetStackLeft();

}  // namespace Tarvo::Platform
