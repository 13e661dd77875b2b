#include "BuiltIn/Register.h"

#include "Actions/Service.h"
#include "BuiltIn/FlowControl/ElseAction.h"
#include "BuiltIn/FlowControl/ExitActions.h"
#include "BuiltIn/FlowControl/ExitLoopAction.h"
#include "BuiltIn/FlowControl/ForLoop.h"
#include "BuiltIn/FlowControl/GroupAction.h"
#include "BuiltIn/FlowControl/IfPrevFailedAction.h"
#include "BuiltIn/FlowControl/IfThenAction.h"
#include "BuiltIn/FlowControl/IncludeProjectAction.h"
#include "BuiltIn/FlowControl/ParallelGroupAction.h"
#include "BuiltIn/FlowControl/RaiseExceptionAction.h"
#include "BuiltIn/FlowControl/RunActionListAction.h"
#include "BuiltIn/FlowControl/SwitchAction.h"
#include "BuiltIn/FlowControl/TryBlock.h"
#include "BuiltIn/FlowControl/WhileAction.h"
#include "BuiltIn/PropertyEditors.h"

namespace Tarvo {

void RegisterFlowControlActions() {
  TCoreActionService& service = ActionService();
  const QString category = u"Flow Control"_s;

  service.RegisterAction<TKQTryAction>(category, u"TRYACTION"_s, u"Try Catch Finally End"_s);
  service.RegisterAction<TKQExceptAction>(category, u"CATCHACTION"_s, u"Try Catch Finally End Except"_s);
  service.RegisterAction<TKQFinallyAction>(category, u"FINALLYACTION"_s, u"Try Catch Finally End"_s);
  service.RegisterAction<TKQEndBlockAction>(category, u"ENDACTION"_s, u"Try Catch Finally End"_s);
  service.RegisterAction<TKQRaiseExceptionAction>(category, u"STOPBUILDACTION"_s,
                                                  u"Try Catch Finally End Throw Raise"_s);
  service.RegisterAction<TKQExitActionListAction>(category, u"EXITACTIONLIST"_s);
  service.RegisterAction<TKQStopBuildAction>(category, u"STOPBUILDACTION"_s, u"Terminate Kill Abort"_s);
  service.RegisterAction<TGroupAction>(category, u"HACTION_GROUP"_s);
  service.RegisterAction<TKQParallelGroupAction>(category, u"PARALLELACTIONGROUP"_s,
                                                 u"Parallel Thread Multiple"_s);
  service.RegisterAction<TKQIfThenAction>(category, u"IFTHENACTION"_s);
  service.RegisterAction<TKQElseAction>(category, u"ELSEACTION"_s);
  service.RegisterAction<TKQIfPrevFailedAction>(category, u"PREVFAILEDACTION"_s);
  service.RegisterAction<TKQSwitchAction>(category, u"SWITCHACTION"_s);
  service.RegisterAction<TKQCaseAction>(category, u"CASEACTION"_s);
  service.RegisterAction<TWhileAction>(category, u"HWHILE"_s);
  service.RegisterAction<TKQForLoop>(category, u"FORLOOPACTION"_s);
  service.RegisterAction<TExitLoopAction>(category, u"HEXITLOOP"_s);

  service.RegisterAction<TRunActionListAction>(category, u"RUNACTIONLIST"_s, u"Call"_s);
  RegisterPropertyEditor<TRunActionListAction, TActionListPropertyEditor>("ActionListID");
  service.RegisterAction<TIncludeProjectAction>(category, u"INCLUDEPROJECT"_s, u"Run Call Orvane"_s);
  RegisterPropertyEditor<TIncludeProjectAction, TKQFileNameEdit>("ProjectFile");
  TSerializationRegistry::RegisterClasses<TProjectParameter, TProjectParameterCollection>();
}

}  // namespace Tarvo
