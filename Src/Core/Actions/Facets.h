// What some actions can do besides being actions. The engine, the IDE and other actions ask for these classes
// with a dynamic_cast, after GetActionType where that tells enough.
#pragma once

#include <functional>
#include <memory>

#include "Utils/StringList.h"

namespace Tarvo {

class TKQAction;

// Has a state that a new turn of an enclosing loop, or a new run, begins afresh.
class IKQActionNeedsRuntimeReset {
 public:
  virtual ~IKQActionNeedsRuntimeReset() = default;
  virtual void Reset() = 0;
};

// Loops.

// Whoever repeats something so often waits for it, perhaps for ever.
inline constexpr int EndlessRepeats = 100;

class IKQIteratorAction {
 public:
  virtual ~IKQIteratorAction() = default;
  virtual void ExitLoop() = 0;
  virtual bool IsLoopAction() const = 0;            // a user-defined action may be one or not
  virtual bool IsEndless() const { return false; }  // it has come to a further round, and may go on for ever
};

class IKQExitLoopAction {
 public:
  virtual ~IKQExitLoopAction() = default;
  virtual std::shared_ptr<TKQAction> GetLoopAction() const = 0;  // the nearest loop around it, or none
};

// Learns how the run has left its children: they have failed when an error or a failing stop led it away.
class IKQActionFollowsChildren {
 public:
  virtual ~IKQActionFollowsChildren() = default;
  virtual void LeaveChildren(bool haveFailed) = 0;
};

// Decisions.

// The outcome, for an Else that follows.
class IDecisionAction {
 public:
  virtual ~IDecisionAction() = default;
  virtual bool TestResult() const = 0;
};

// What Case and Else actions ask of the Switch around them.
class IKQSwitchAction {
 public:
  virtual ~IKQSwitchAction() = default;
  virtual bool TestValue(const QString& value, bool useRegex) = 0;
  virtual bool CaseFound() const = 0;
};

// Try blocks. The engine keeps in them what it knows of the block.

class IKQCatchAction {
 public:
  virtual ~IKQCatchAction() = default;
  virtual void SetException(bool exception) = 0;
  virtual bool GetException() const = 0;
  virtual void SetErrors(const QString& errorActionDescription, const QString& errors) = 0;
};

class IKQEndAction {
 public:
  virtual ~IKQEndAction() = default;
  virtual void SetRunResult(bool result) = 0;
  virtual bool GetRunResult() const = 0;
  virtual void SetException(bool exception) = 0;
  virtual bool GetException() const = 0;
  virtual void SetStopBuild(bool stop) = 0;
  virtual bool GetStopBuild() const = 0;
  virtual void StoreErrors(const QString& errorActionDescription, const QString& errors) = 0;
};

// Actions that start runs of their own.

class IKQRunActionListAction {
 public:
  virtual ~IKQRunActionListAction() = default;
  virtual void SetErrorsInfo(const QString& errors, const QString& errorActionDescription) = 0;
  virtual QString GetActionListID() const = 0;
};

class IKQIncludeProjectAction {
 public:
  virtual ~IKQIncludeProjectAction() = default;
  virtual QString GetProjectFileName() const = 0;
};

// Limits and definitions.

class IKQTimeoutAction {
 public:
  virtual ~IKQTimeoutAction() = default;
  virtual bool GetEnableTimeout() const = 0;
  virtual void SetEnableTimeout(bool enable) = 0;
  virtual int GetTimeoutLength() const = 0;  // in minutes
  virtual void SetTimeoutLength(int minutes) = 0;
};

// An action whose type is defined by an action package, and may have changed there.
class IKQCustomUserAction {
 public:
  virtual ~IKQCustomUserAction() = default;
  virtual void ReloadFromActionDef() = 0;
};

// Editing. These actions hold texts of which their properties do not tell.

class IActionRenameVariableReferences {
 public:
  virtual ~IActionRenameVariableReferences() = default;
  virtual void RenameVariableReference(const TStringList& names) = 0;  // lines old=new
};

class IActionSearchInternals {
 public:
  using TTest = std::function<bool(const QString& text)>;
  using TRegister = std::function<void(const QString& propertyName, const QString& text)>;

  virtual ~IActionSearchInternals() = default;
  virtual void DoInternalSearch(const TTest& test, const TRegister& found) const = 0;
  virtual void DoInternalReplace(const QString& propertyName, const QString& oldText, const QString& newText,
                                 bool ignoreCase) = 0;
};

}  // namespace Tarvo
