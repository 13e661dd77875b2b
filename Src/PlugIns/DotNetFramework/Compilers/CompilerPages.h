#pragma once

namespace Tarvo {

void RegisterCompilers();
void RegisterProjectCompilers();

}  // namespace Tarvo
