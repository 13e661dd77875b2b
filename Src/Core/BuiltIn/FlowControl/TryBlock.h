// A Try block: a row of siblings that handle errors together.
//
//   Try        its children may fail; it may run them again
//   Catch      runs its children after a failure in the Try, which then counts as handled
//   Finally    runs its children in any case, also when the list is left
//   End
//
// Catch or Finally may be missing. Where the run goes is up to the engine (Stepping/ExceptionBlocks.h), which
// keeps in Catch and End what they need to know.
#pragma once

#include "Actions/Facets.h"
#include "Actions/FlowControlBase.h"

namespace Tarvo {

// The parts of a block stand in the wrong order.
class EProjectStructure : public EFailAction {
 public:
  using EFailAction::EFailAction;
};

// One part of a block. It fails when the others are not where they belong.
class TKQExceptionBlockAction : public TKQFlowControlAction {
 public:
  static void Describe(TClass<TKQExceptionBlockAction, TKQFlowControlAction>& c);

 protected:
  virtual void CheckProjectStructure() const = 0;  // raises EProjectStructure
  bool Validate(TKQActionValidationError& errors) override;
  void BeforeActionExecute() override { CheckProjectStructure(); }
  bool Execute() override { return true; }
};

class TKQTryAction : public TKQExceptionBlockAction {
 public:
  static void Describe(TClass<TKQTryAction, TKQExceptionBlockAction>& c);
  TKQActionType GetActionType() const override { return TKQActionType::atTryAction; }

 protected:
  void CheckProjectStructure() const override;
  bool Execute() override;
};

// The Catch action.
class TKQExceptAction : public TKQExceptionBlockAction, public IKQCatchAction {
 public:
  static void Describe(TClass<TKQExceptAction, TKQExceptionBlockAction>& c);
  TKQActionType GetActionType() const override { return TKQActionType::atCatchAction; }

  void SetException(bool exception) override { FException = exception; }
  bool GetException() const override { return FException; }
  void SetErrors(const QString& errorActionDescription, const QString& errors) override;
  void ResetBuildStatus() override;

 protected:
  void CheckProjectStructure() const override;
  bool Execute() override;

 private:
  void StoreErrors();

  QString FErrorsVariableName, FErrorActionVariableName;
  bool FAppendErrors = false;

  bool FException = false;
  QString FErrorActionDescription, FErrors;
};

class TKQFinallyAction : public TKQExceptionBlockAction {
 public:
  static void Describe(TClass<TKQFinallyAction, TKQExceptionBlockAction>& c);
  TKQActionType GetActionType() const override { return TKQActionType::atFinallyAction; }

 protected:
  void CheckProjectStructure() const override;
};

// The End action. With a failure that nobody has handled, it stands for the action that has failed.
class TKQEndBlockAction : public TKQExceptionBlockAction, public IKQEndAction {
 public:
  static void Describe(TClass<TKQEndBlockAction, TKQExceptionBlockAction>& c);
  TKQActionType GetActionType() const override { return TKQActionType::atEndAction; }

  void SetRunResult(bool result) override { FRunResult = result; }
  bool GetRunResult() const override { return FRunResult; }
  void SetException(bool exception) override { FException = exception; }
  bool GetException() const override { return FException; }
  void SetStopBuild(bool stop) override { FStopBuild = stop; }
  bool GetStopBuild() const override { return FStopBuild; }
  void StoreErrors(const QString& errorActionDescription, const QString& errors) override;

  void ResetBuildStatus() override;
  QString GetErrors() const override;
  QString GetErrorActionDescription() const override;

 protected:
  void CheckProjectStructure() const override;

 private:
  bool FRunResult = true, FException = false, FStopBuild = false;
  QString FErrorActionDescription, FErrors;
};

}  // namespace Tarvo
