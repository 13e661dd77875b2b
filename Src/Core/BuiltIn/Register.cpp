#include "BuiltIn/Register.h"

#include "Actions/Service.h"
#include "BuiltIn/CommentAction.h"
#include "BuiltIn/DelayAction.h"

namespace Tarvo {

void RegisterCoreActions() {
  RegisterFlowControlActions();
  RegisterVariableActions();
  RegisterListActions();
  RegisterPropertySetActions();
  RegisterFileSetActions();
  RegisterHostActions();
  RegisterCredentialActions();
  RegisterProgramActions();

  ActionService().RegisterAction<TKQDelayAction>(u"Flow Control"_s, u"DELAYACTION"_s, u"Wait Pause Sleep"_s);
  ActionService().RegisterAction<TCommentAction>(u"Misc"_s, u"HCOMMENT"_s);
}

}  // namespace Tarvo
