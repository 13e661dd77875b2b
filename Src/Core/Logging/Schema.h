// The tables of a log archive, and how archives of older versions get them.
#pragma once

#include <functional>

#include "Platform/Database.h"

namespace Tarvo {

// Reports the progress of something that takes long. The last call has closeMessage.
using TDBProgressCallback =
    std::function<void(const QString& progressMessage, int progressPercent, bool closeMessage)>;

enum class TLogRowType { Build = 1, ActionList = 2, Action = 3 };

// Message rows that stand for the beginning and the end of a group of messages. Program output can look like
// them, so only this column tells them apart.
enum class TGroupMarker { None, Start, End };

// Makes the tables of a new archive, or those that an old one lacks. Either everything is done or nothing.
// Raises when that is needed, but the archive is open for reading only.
void PrepareLogArchive(Platform::TDatabase& database, bool isReadOnly, const TDBProgressCallback& progress);

}  // namespace Tarvo
