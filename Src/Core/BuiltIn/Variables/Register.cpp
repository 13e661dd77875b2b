#include "BuiltIn/Register.h"

#include "Actions/Service.h"
#include "BuiltIn/Variables/AppendToVariableAction.h"
#include "BuiltIn/Variables/DefineVariableAction.h"
#include "BuiltIn/Variables/IfVariableDefinedAction.h"
#include "BuiltIn/Variables/ResetVariableAction.h"
#include "BuiltIn/Variables/SetVariableAction.h"

namespace Tarvo {

void RegisterVariableActions() {
  TCoreActionService& service = ActionService();
  const QString category = u"Variables"_s;

  service.RegisterAction<TSetVariableAction>(
      category, u"HSETVARIABLE"_s,
      u"Assign Modify Encrypt Decrypt Trim Quote Increment Decrement Lowercase Uppercase Blowfish"_s);
  service.RegisterAction<TAppendToVariableAction>(category, u"HSETVARIABLE"_s,
                                                  u"Assign Modify Set Variable"_s);
  service.RegisterAction<TKQResetVariableAction>(category, u"RESETVARIABLE"_s);
  service.RegisterAction<TKQDefineVariableAction>(category, u"DEFINEVARIABLE"_s);
  service.RegisterAction<TKQIfVariableDefined>(category, u"IFVARDEFINED"_s);
}

}  // namespace Tarvo
