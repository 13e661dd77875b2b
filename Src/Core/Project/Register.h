#pragma once

namespace Tarvo {

void RegisterProject();

}  // namespace Tarvo
