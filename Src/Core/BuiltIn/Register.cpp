#include "BuiltIn/Register.h"

#include "Actions/Service.h"
#include "BuiltIn/CommentAction.h"
#include "BuiltIn/DelayAction.h"
#include "BuiltIn/FlowControl/ElseAction.h"
#include "BuiltIn/FlowControl/ExitActions.h"
#include "BuiltIn/FlowControl/ExitLoopAction.h"
#include "BuiltIn/FlowControl/ForLoop.h"
#include "BuiltIn/FlowControl/GroupAction.h"
#include "BuiltIn/FlowControl/IfPrevFailedAction.h"
#include "BuiltIn/FlowControl/IfThenAction.h"
#include "BuiltIn/FlowControl/RaiseExceptionAction.h"
#include "BuiltIn/FlowControl/SwitchAction.h"
#include "BuiltIn/FlowControl/TryBlock.h"
#include "BuiltIn/FlowControl/WhileAction.h"
#include "BuiltIn/Variables/AppendToVariableAction.h"
#include "BuiltIn/Variables/DefineVariableAction.h"
#include "BuiltIn/Variables/IfVariableDefinedAction.h"
#include "BuiltIn/Variables/ResetVariableAction.h"
#include "BuiltIn/Variables/SetVariableAction.h"

namespace Tarvo {

void RegisterCoreActions() {
  TCoreActionService& service = ActionService();
  const QString flowControl = u"Flow Control"_s, variables = u"Variables"_s;

  service.RegisterAction<TKQTryAction>(flowControl, u"TRYACTION"_s, u"Try Catch Finally End"_s);
  service.RegisterAction<TKQExceptAction>(flowControl, u"CATCHACTION"_s, u"Try Catch Finally End Except"_s);
  service.RegisterAction<TKQFinallyAction>(flowControl, u"FINALLYACTION"_s, u"Try Catch Finally End"_s);
  service.RegisterAction<TKQEndBlockAction>(flowControl, u"ENDACTION"_s, u"Try Catch Finally End"_s);
  service.RegisterAction<TKQRaiseExceptionAction>(flowControl, u"STOPBUILDACTION"_s,
                                                  u"Try Catch Finally End Throw Raise"_s);
  service.RegisterAction<TKQExitActionListAction>(flowControl, u"EXITACTIONLIST"_s);
  service.RegisterAction<TKQStopBuildAction>(flowControl, u"STOPBUILDACTION"_s, u"Terminate Kill Abort"_s);
  service.RegisterAction<TGroupAction>(flowControl, u"HACTION_GROUP"_s);
  service.RegisterAction<TKQIfThenAction>(flowControl, u"IFTHENACTION"_s);
  service.RegisterAction<TKQElseAction>(flowControl, u"ELSEACTION"_s);
  service.RegisterAction<TKQIfPrevFailedAction>(flowControl, u"PREVFAILEDACTION"_s);
  service.RegisterAction<TKQSwitchAction>(flowControl, u"SWITCHACTION"_s);
  service.RegisterAction<TKQCaseAction>(flowControl, u"CASEACTION"_s);
  service.RegisterAction<TWhileAction>(flowControl, u"HWHILE"_s);
  service.RegisterAction<TKQForLoop>(flowControl, u"FORLOOPACTION"_s);
  service.RegisterAction<TExitLoopAction>(flowControl, u"HEXITLOOP"_s);

  service.RegisterAction<TSetVariableAction>(
      variables, u"HSETVARIABLE"_s,
      u"Assign Modify Encrypt Decrypt Trim Quote Increment Decrement Lowercase Uppercase Blowfish"_s);
  service.RegisterAction<TAppendToVariableAction>(variables, u"HSETVARIABLE"_s,
                                                  u"Assign Modify Set Variable"_s);
  service.RegisterAction<TKQResetVariableAction>(variables, u"RESETVARIABLE"_s);
  service.RegisterAction<TKQDefineVariableAction>(variables, u"DEFINEVARIABLE"_s);
  service.RegisterAction<TKQIfVariableDefined>(variables, u"IFVARDEFINED"_s);

  service.RegisterAction<TKQDelayAction>(flowControl, u"DELAYACTION"_s, u"Wait Pause Sleep"_s);
  service.RegisterAction<TCommentAction>(u"Misc"_s, u"HCOMMENT"_s);
}

}  // namespace Tarvo
