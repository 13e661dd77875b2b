// What a crash of the machine may not lose.
#pragma once

namespace Tarvo::Platform {

// Waits until everything written to an open file is on its disk.
bool SyncFile(int handle);

}  // namespace Tarvo::Platform
