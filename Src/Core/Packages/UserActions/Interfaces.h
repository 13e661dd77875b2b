// What implements an action type of a package. A class has the interfaces that the type needs, and the engine
// makes a new object of it for every run, every step of a loop and every validation. The contexts are the
// face of the action; they end with the call.
#pragma once

#include "Packages/UserActions/ActionInfo.h"

namespace Tarvo {

class TKQUserActionDef;

class ICustomActionBackend {
 public:
  virtual ~ICustomActionBackend() = default;
};

// Standard actions and decisions. What fails says why by an exception.
class ICustomAction {
 public:
  virtual ~ICustomAction() = default;
  virtual bool Validate(TCustomActionValidateContext& context) = 0;
  virtual bool Execute(TCustomActionExecuteContext& context) = 0;  // the result, or the decision
  virtual bool GetCanTerminate() = 0;
  virtual void Terminate(TCustomActionExecuteContext& context) = 0;  // from another thread, during Execute
};

// What happens while people edit the action.
class ICustomActionDesignTime {
 public:
  virtual ~ICustomActionDesignTime() = default;
  virtual void OnLoaded(TCustomActionDesignTimeContext& context) = 0;
  virtual void OnPropertiesChanged(TCustomActionDesignTimeContext& context) = 0;
};

class ICustomActionRenameVariables {
 public:
  virtual ~ICustomActionRenameVariables() = default;
  virtual void OnRenameVariables(TCustomActionDesignTimeContext& context,
                                 const std::shared_ptr<TStringsObject>& renames) = 0;  // lines old=new
};

// Has methods of its own, which scripts call.
class ICustomActionMethods {
 public:
  virtual ~ICustomActionMethods() = default;
  virtual TVariant InvokeMethod(const QString& name, const TVariant& parameter) = 0;
};

// Makes the object for one call.
using TCustomActionBackendFactory = std::shared_ptr<ICustomActionBackend> (*)(
    TKQAction& action, const std::shared_ptr<const TKQUserActionDef>& definition);

}  // namespace Tarvo
