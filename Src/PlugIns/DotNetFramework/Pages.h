#pragma once

namespace Tarvo {

void RegisterDotNetPages();

}  // namespace Tarvo
