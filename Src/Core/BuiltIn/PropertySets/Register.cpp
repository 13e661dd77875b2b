#include "BuiltIn/Register.h"

#include "Actions/Service.h"
#include "BuiltIn/PropertySets/PropertySetActions.h"
#include "BuiltIn/PropertySets/StorageActions.h"

namespace Tarvo {

void RegisterPropertySetActions() {
  TCoreActionService& service = ActionService();
  const QString category = u"Property Sets"_s;

  service.RegisterAction<TKQPropertySetSaveToINIAction>(category, u"PROPSETSAVEINI"_s);
  service.RegisterAction<TKQPropertySetSaveToRegAction>(category, u"PROPSETSAVEREG"_s);
  service.RegisterAction<TKQPropertySetSaveToKQDAction>(category, u"PROPSETSAVEKQD"_s);
  service.RegisterAction<TKQPropertySetDefineAction>(category, u"PROPSETDEFINE"_s);
  service.RegisterAction<TKQPropertySetIncAction>(category, u"PROPSETINC"_s);
  service.RegisterAction<TKQPropertySetLogAction>(category, u"PROPSETLOG"_s);
  service.RegisterAction<TKQPropertySetSetValuesAction>(category, u"PROPSETSETVALS"_s);
  service.RegisterAction<TKQPropertySetToVariableAction>(category, u"PROPSETTOVAR"_s);
  service.RegisterAction<TKQPropertySetLoadFromINIAction>(category, u"PROPSETLOADINI"_s);
  service.RegisterAction<TKQPropertySetLoadFromRegAction>(category, u"PROPSETLOADREG"_s);
  service.RegisterAction<TKQPropertySetLoadFromKQDAction>(category, u"PROPSETLOADKQD"_s);
}

}  // namespace Tarvo
