#pragma once

#include <QStringList>
#include <sys/types.h>

namespace Tarvo {

// Programs begin to tell their texts some time after the first one has asked for them.
void ListenToTexts();

// The texts in a window of the program, as it tells them to people who cannot see it. None when it does not.
QStringList GetAccessibleTexts(pid_t program, const QString& title);

}  // namespace Tarvo
