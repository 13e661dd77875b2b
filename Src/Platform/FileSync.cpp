#include "Platform/FileSync.h"

#include <unistd.h>

namespace Tarvo::Platform {

bool SyncFile(int handle) { return fsync(handle) == 0; }

}  // namespace Tarvo::Platform
