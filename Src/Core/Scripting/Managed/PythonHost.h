#pragma once

#include <QString>

namespace Tarvo {

// The program that runs scripts in Python: it becomes a copy of itself for each (see Platform/ForkServer.h),
// which speaks as Scripting/Managed/Conversation.h says.
extern const QString PythonHost;

}  // namespace Tarvo
