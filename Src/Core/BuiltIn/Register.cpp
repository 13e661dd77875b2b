#include "BuiltIn/Register.h"

#include "Actions/Service.h"
#include "BuiltIn/CommentAction.h"
#include "BuiltIn/DelayAction.h"
#include "BuiltIn/Host/ExportLogAction.h"

namespace Tarvo {

void RegisterCoreActions() {
  RegisterFlowControlActions();
  RegisterVariableActions();

  ActionService().RegisterAction<TKQDelayAction>(u"Flow Control"_s, u"DELAYACTION"_s, u"Wait Pause Sleep"_s);
  ActionService().RegisterAction<TCommentAction>(u"Misc"_s, u"HCOMMENT"_s);
  ActionService().RegisterAction<TExportLogAction>(u"Orvane IDE"_s, u"EXPORTLOG"_s, u"Report"_s);
}

}  // namespace Tarvo
