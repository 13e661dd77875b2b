#include "Actions/Register.h"

#include "Actions/ActionScript.h"
#include "Actions/OutputMonitor.h"
#include "Actions/Root.h"
#include "Serialization/Registry.h"

namespace Tarvo {

void RegisterActions() {
  TSerializationRegistry::RegisterClasses<TBuildScript, TKQActionOutputMonitor, TRootAction>();
}

}  // namespace Tarvo
