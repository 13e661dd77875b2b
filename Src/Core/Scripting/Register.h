#pragma once

namespace Tarvo {

void RegisterScripting();

}  // namespace Tarvo
