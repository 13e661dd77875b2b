#include "Options/ScriptGlobals.h"

#include "Options/Service.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TOptionsAPIGlobalWrapper::Describe(TClass<TOptionsAPIGlobalWrapper, TObject>& c) {
  c.Method("GetOptionsObject", &TOptionsAPIGlobalWrapper::GetOptionsObject).Parameters({"name"});
}

TVariant TOptionsAPIGlobalWrapper::GetOptionsObject(const QString& name) const {
  const std::shared_ptr<IDispatch> options = OptionsService().GetOptionsList()->GetOptionsObject(name);
  return options ? TVariant(options) : TVariant::Null();
}

}  // namespace Tarvo
