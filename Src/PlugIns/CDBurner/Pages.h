#pragma once

namespace Tarvo {

void RegisterDiscPages();

}  // namespace Tarvo
