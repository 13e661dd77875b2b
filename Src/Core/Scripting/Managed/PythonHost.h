#pragma once

#include <QString>

namespace Tarvo {

// Runs scripts in Python, as Scripting/Managed/Conversation.h says. A call of one of these follows it:
// run(socket) for one script, or serve() to become a copy for each (see Platform/ForkServer.h).
extern const QString PythonHost;

}  // namespace Tarvo
