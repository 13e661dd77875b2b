// Writing to the disk ahead of time.
#pragma once

namespace Tarvo::Platform {

// Begins to write to the disk what a file, by its descriptor, has taken so far, and does not wait for it. A
// flush later finds less to do.
void StartWritingToDisk(int file);

}  // namespace Tarvo::Platform
