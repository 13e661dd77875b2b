#pragma once

namespace Tarvo {

void RegisterActions();

}  // namespace Tarvo
