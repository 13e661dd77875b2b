#pragma once

namespace Tarvo {

// Presses F4 for the user, by which hosts open their editor of variables.
void ShowVariableEditor();

}  // namespace Tarvo
