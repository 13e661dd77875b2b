// The start of libgcrypt.
#pragma once

namespace Tarvo {

// Comes before any call of the library. Only the first call does anything.
void StartGcrypt();

}  // namespace Tarvo
