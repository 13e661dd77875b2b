#include "Variables/Register.h"

#include "Serialization/Registry.h"
#include "Variables/GlobalNamespaceManager.h"
#include "Variables/TargetParamValues.h"
#include "Variables/Variable.h"

namespace Tarvo {

void RegisterVariables() {
  TSerializationRegistry::RegisterClasses<TVariable, TVariableNamespace, TTargetParamValue,
                                          TTargetParamValueList>();
  GlobalVariableNamespaces();  // reads the environment as it is now

  const auto unchanged = [](const QString& value) { return value; };
  TSerializationRegistry::RegisterTypeConversion(u"TBasicType"_s, u"TVariableType"_s, unchanged);
  TSerializationRegistry::RegisterTypeConversion(u"TKQVariableScope"_s, u"TVariableScope"_s, unchanged);
  TSerializationRegistry::RegisterTypeConversion(u"TKQVariableType"_s, u"TVariableType"_s, unchanged);
}

}  // namespace Tarvo
