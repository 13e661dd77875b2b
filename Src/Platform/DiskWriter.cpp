#include "Platform/DiskWriter.h"

#include <fcntl.h>

namespace Tarvo::Platform {

void StartWritingToDisk(int file) { sync_file_range(file, 0, 0, SYNC_FILE_RANGE_WRITE); }

}  // namespace Tarvo::Platform
