#pragma once

namespace Tarvo {

void RegisterProjectObjects();

}  // namespace Tarvo
