#include "BuiltIn/Register.h"

#include "Actions/Service.h"
#include "BuiltIn/CommentAction.h"
#include "BuiltIn/DelayAction.h"

namespace Tarvo {

void RegisterCoreActions() {
  TCoreActionService& service = ActionService();
  service.RegisterAction<TCommentAction>(u"Misc"_s, u"HCOMMENT"_s);
  service.RegisterAction<TKQDelayAction>(u"Flow Control"_s, u"DELAYACTION"_s, u"Wait Pause Sleep"_s);
}

}  // namespace Tarvo
