#pragma once

#include <QString>

namespace Tarvo {

// What every JavaScript interpreter runs first: objects of the engine as scripts see them, and what scripts
// expect of their host beside the language itself. It is a function, called with the machine, the object that
// stands for a method where a member is read, and the global object.
extern const QString JavaScriptPrelude;

}  // namespace Tarvo
