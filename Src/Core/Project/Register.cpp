#include "Project/Register.h"

#include "Project/Project.h"
#include "Serialization/Registry.h"

namespace Tarvo {

void RegisterProject() {
  TSerializationRegistry::RegisterClasses<TKQProject, TKQProjectGlobalScript, TTarget, TTargetCollection,
                                          TTargetParameter, TTargetParametersCollection, TTargetDependency,
                                          TTargetDependencies>();
  TSerializationRegistry::RegisterTypeConversion(u"TKQActionListParamType"_s, u"TTargetParamType"_s,
                                                 [](const QString& value) { return value; });
}

}  // namespace Tarvo
