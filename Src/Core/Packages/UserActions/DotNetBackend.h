#pragma once

#include "Packages/UserActions/Backend.h"
#include "Scripting/DotNet/Runtime.h"

namespace Tarvo {

// Action types that a class of a .NET assembly implements. It has the interfaces of
// KQ80CustomActionInterfaces that the type needs; one object of it serves an action from its first use until
// the action goes or the assemblies are unloaded.
std::shared_ptr<ICustomActionBackend> CreateDotNetBackend(
    TKQAction& action, const std::shared_ptr<const TKQUserActionPackageDef>& package,
    const TKQUserActionDef& definition);

// The object may clean up before it goes, with its action or when that gets another type.
void ReleaseDotNetObject(TKQAction& action);

// The class of an action does not load from its assembly.
class EBackingAssemblyLoadException : public EException {
 public:
  using EException::EException;
};

// A new object for the action. None, with messages that say why, when there is no such assembly or class.
std::shared_ptr<IManagedObject> CreateDotNetObject(TKQAction& action, const QString& assembly,
                                                   const QString& className);

// Calls of such objects.
TVariant Call(IManagedObject& object, const QString& interface, const QString& method,
              std::vector<TVariant> arguments);
inline TVariant AsValue(const std::shared_ptr<IDispatch>& object) { return object; }

// What is made of the exception that is being handled: messages of a run, and the error of an event. Only for
// use in a catch block.
void LogManagedError(TKQAction& action);
QString DescribeManagedError(const QString& event);

}  // namespace Tarvo
