#pragma once

#include <QStringList>
#include <sys/types.h>

namespace Tarvo {

// The texts in a window of the program, as it tells them to people who cannot see it. None when it does not.
QStringList GetAccessibleTexts(pid_t program, const QString& title);

}  // namespace Tarvo
