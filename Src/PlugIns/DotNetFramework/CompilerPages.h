#pragma once

namespace Tarvo {

void RegisterCompilers();

}  // namespace Tarvo
