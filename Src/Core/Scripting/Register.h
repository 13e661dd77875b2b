#pragma once

namespace Tarvo {

void RegisterScripting();  // the languages, and the constants that scripts know

}  // namespace Tarvo
