#pragma once

namespace Tarvo {

void RegisterVariableLookup();

}  // namespace Tarvo
