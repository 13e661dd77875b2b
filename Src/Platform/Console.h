// The command line and the terminal of this process.
#pragma once

#include <vector>

#include <QString>

namespace Tarvo::Platform {

std::vector<QString> ProcessArguments();  // the first one is the program, as it was called

// In character columns; 0 when the standard output is no terminal, or one that reports no width.
int TerminalWidth();

}  // namespace Tarvo::Platform
