#pragma once

namespace Tarvo {

// What the code of a script of an action package is: the body of a function or of a procedure, or a text that
// stands by itself.
enum class TKQScriptType { stFunction, stProcedure, stStandalone };

}  // namespace Tarvo
