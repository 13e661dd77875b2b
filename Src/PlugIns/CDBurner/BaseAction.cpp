#include "PlugIns/CDBurner/BaseAction.h"

namespace Tarvo {

void TKQCDBurnerBaseAction::TerminateAction() {
  const bool isFirst = !IsTerminated();
  TKQAction::TerminateAction();
  if (isFirst) LogInfo(u"Waiting to abort..."_s);
}

}  // namespace Tarvo
