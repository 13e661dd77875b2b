#pragma once

#include "Actions/ActionScript.h"
#include "Scripting/Types.h"

namespace Tarvo {

// A script of an action package, and one run of it: the body of a function or procedure, with the values that
// its parameters get and those that it leaves.
class TPackageScript {
 public:
  QString Name, Code;
  TKQScriptType Type = TKQScriptType::stFunction;
  TScriptParams Params;
  TVariant Result;  // stays as it is when the script returns nothing
};

}  // namespace Tarvo
