#pragma once

namespace Tarvo {

void RegisterProfessionalPages();

}  // namespace Tarvo
