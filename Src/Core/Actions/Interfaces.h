// Actions and the run that they are part of, as other folders and plug-ins see them.
#pragma once

#include <functional>
#include <memory>

#include "Actions/Types.h"
#include "Utils/Objects/Variant.h"

namespace Tarvo {

class IKQApplicationInstance;
class IKQProject;
class ITarget;
class TKQAction;
class TProjectRun;
class TScriptCall;

// What a helper needs of the action that it works for.
class IKQActionInternal {
 public:
  virtual ~IKQActionInternal() = default;

  // False when the expansion fails, or gives nothing and failIfBlank is set; the reason is then a message of
  // the action, which calls the value by its property name.
  virtual bool TryExpandExpression(const QString& propertyName, const QString& value, QString& result,
                                   bool failIfBlank) = 0;
  virtual QString SafeExpandExpression(const QString& value, bool raiseExceptions) const = 0;  // no passwords
  virtual void SendMessage(const QString& text, TStatusTag tag) = 0;
  virtual bool IsStopSignalled() const = 0;
  virtual TVariant GetVariableValue(const QString& name) const = 0;  // Empty when there is none
};

// What a running action may ask of the engine: the runner of its action list answers. Any thread may call the
// operations that send something; what one thread sends stands in the log in that order.
class IKQActionContext {
 public:
  virtual ~IKQActionContext() = default;

  // Events of an action.
  virtual void SendMessage(const TKQAction& action, const QString& text, TStatusTag tag) = 0;
  virtual void SendProgress(const TKQAction& action, const QString& text, int percent) = 0;
  virtual void SendMetricInt(const TKQAction& action, const QString& category, const QString& name, int value,
                             bool singleton) = 0;
  virtual void SendMetricString(const TKQAction& action, const QString& category, const QString& name,
                                const QString& value, bool singleton) = 0;
  virtual void SendStartMessageGroup(const TKQAction& action, const QString& name, TMessageGroupType type,
                                     TStatusTag tag) = 0;
  virtual void SendEndMessageGroup(const TKQAction& action, TStatusTag tag) = 0;  // the innermost one
  virtual void SendActionGroupEndMessage(const TKQAction& action, bool result) = 0;
  virtual void SendActionPausingMessage(const TKQAction& action) = 0;
  virtual void SendActionContinuingMessage(const TKQAction& action) = 0;
  virtual void SendSetActionLogTitleMessage(const TKQAction& action, const QString& title) = 0;

  // Events of the run.
  virtual void SendSetLogTitleMessage(const QString& title) = 0;
  virtual void SendExportLogMessage() = 0;

  // Runs a script of the action. False when it fails; the reason is then a message of the action. It never
  // raises.
  virtual bool ExecuteScript(TScriptCall& call) = 0;
  // Runs the method on the main thread and waits for it.
  virtual void Synchronize(const std::function<void()>& method) = 0;

  virtual std::shared_ptr<IKQProject> GetProject() const = 0;
  virtual std::shared_ptr<IKQApplicationInstance> GetApplicationInstance() const = 0;
  virtual std::shared_ptr<ITarget> GetCurrentActionList() const = 0;
  virtual std::shared_ptr<TProjectRun> GetRun() const = 0;

  virtual void CanTerminateChanged() = 0;             // of the action that runs
  virtual void AddSecret(const QString& secret) = 0;  // no record of the run shows it from now on
  virtual bool HoldsSecret(const QString& text) const = 0;
  virtual bool GetIsStopped() const = 0;  // the host has stopped the run
  virtual bool GetIsAsync() const = 0;    // a thread of an asynchronous action group runs the action
  virtual bool GetEnableBreakPoints() const = 0;
  virtual bool GetScriptDebuggerEnable() const = 0;
  virtual bool GetExceptionOccurred() const = 0;   // a Try block of the action list has caught an error
  virtual bool GetBuildStopped() const = 0;        // a Stop Run action has ended the run
  virtual bool GetBuildStoppedResult() const = 0;  // with this result
  virtual int GetCallDepth() const = 0;            // of action lists that call each other
};

}  // namespace Tarvo
