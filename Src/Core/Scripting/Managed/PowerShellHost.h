#pragma once

#include <QString>

namespace Tarvo {

// What pwsh runs to run one script, as Scripting/Managed/Conversation.h says.
extern const QString PowerShellHost;

}  // namespace Tarvo
