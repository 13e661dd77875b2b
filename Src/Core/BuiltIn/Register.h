#pragma once

namespace Tarvo {

void RegisterCoreActions();  // all that follow

void RegisterFlowControlActions();
void RegisterVariableActions();

}  // namespace Tarvo
