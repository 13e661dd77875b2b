#pragma once

namespace Tarvo {

void RegisterVariables();

}  // namespace Tarvo
