#pragma once

namespace Tarvo {

void RegisterOptions();  // the groups that belong to the engine; hosts and plug-ins add theirs

}  // namespace Tarvo
