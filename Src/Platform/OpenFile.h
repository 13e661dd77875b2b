// What Qt does not do with open files, which are known by their descriptors here.
#pragma once

#include <QString>
#include <sys/types.h>

namespace Tarvo::Platform {

// Opens what exists, be it a device, a pipe or a file, to write behind what it holds. Where it answers -1,
// errno tells why.
int OpenToAppend(const QString& path);

// Waits until the disk has everything that was written. Where it answers false, errno tells why.
bool SyncFile(int file);
// The same for all that was written to the disk of a folder.
bool SyncDisk(const QString& folder);

// Begins to write to the disk what the file has taken so far, and does not wait for it. A flush later finds
// less to do.
void StartWritingToDisk(int file);

// Gives the file to a user and a group, as far as this process may.
void SetFileOwner(int file, uid_t user, gid_t group);

}  // namespace Tarvo::Platform
