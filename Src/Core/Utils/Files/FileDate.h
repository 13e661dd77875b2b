// The times of a file, in local time.
#pragma once

#include <QString>

#include "Utils/DateTime.h"

namespace Tarvo {

enum class TFileTimes { ftCreated, ftModified, ftAccessed };

// False, with the times 0, when there is no such file or when it is a folder. A file system that keeps no
// time of creation gives that of the last write.
bool GetFileTimes(const QString& fileName, TDateTime& created, TDateTime& modified, TDateTime& accessed);
bool GetFileTimes(const QString& fileName, TDateTime& time, TFileTimes kind);

// The time of creation cannot be set on this system: the first form sets the other two and answers false, the
// second one changes nothing then.
bool SetFileTimes(const QString& fileName, TDateTime created, TDateTime modified, TDateTime accessed);
bool SetFileTimes(const QString& fileName, TDateTime time, TFileTimes kind);

}  // namespace Tarvo
