#include "BuiltIn/FlowControl/TryBlock.h"

#include "Actions/ValidationErrors.h"
#include "Utils/Objects/ClassTable.h"
#include "Variables/Namespace.h"

namespace Tarvo {

using enum TKQActionType;

namespace {

bool IsOneOf(const std::shared_ptr<TKQAction>& action, TSet<TKQActionType> types) {
  return action && types.Contains(action->GetActionType());
}

}  // namespace

void TKQExceptionBlockAction::Describe(TClass<TKQExceptionBlockAction, TKQFlowControlAction>& c) {
  c.HelpPage("trycatchfinally.html", 3060);
}

bool TKQExceptionBlockAction::Validate(TKQActionValidationError& errors) {
  try {
    CheckProjectStructure();
    return true;
  } catch (const EProjectStructure& error) {
    errors.AddError(u"Project Structure"_s, error.GetMessage());
    return false;
  }
}

// Try

void TKQTryAction::Describe(TClass<TKQTryAction, TKQExceptionBlockAction>& c) {
  c.StoredAs("action.try")
      .Title("Try")
      .Help(
          "Runs the actions in it until one fails; Catch and Finally, which stand behind it, say what then "
          "happens. With maxretryattempts, they run again before that, at once. To wait before each retry, "
          "put them into an action list, and set maxretryattempts of the Run Action List.");
}

void TKQTryAction::CheckProjectStructure() const {
  auto part = GetNextBlockSibling(*this);
  if (!IsOneOf(part, {atCatchAction, atFinallyAction}))
    throw EProjectStructure(u"Next Sibling Action not Catch or Finally"_s);
  if (IsOneOf(part, {atCatchAction})) part = GetNextBlockSibling(*part);
  if (IsOneOf(part, {atFinallyAction})) {
    part = GetNextBlockSibling(*part);
    if (IsOneOf(part, {atCatchAction}))
      throw EProjectStructure(u"Catch Action must be before Finally Action"_s);
  }
  if (!IsOneOf(part, {atEndAction})) throw EProjectStructure(u"No Matching End Action Found"_s);
}

bool TKQTryAction::Execute() {
  if (GetRetryCount() > 0)
    LogInfo(Format(u"Retrying Try block (try %d of %d)...", quint64(GetRetryCount()) + 1,
                   quint64(GetMaxRetryAttempts()) + 1));
  return true;
}

// Catch

void TKQExceptAction::Describe(TClass<TKQExceptAction, TKQExceptionBlockAction>& c) {
  c.StoredAs("action.catch")
      .Title("Catch")
      .Help(
          "Runs the actions in it when one in the Try before it has failed, and lets the run go on. The run "
          "can then succeed: end the Catch with a Raise Exception if it is to fail all the same.");
  c.Property("ErrorsVariableName", &TKQExceptAction::FErrorsVariableName)
      .OfType("TVariableName")
      .Help(
          "The variable that gets the error messages. For what a program has written, set its logtovariable");
  c.Property("ErrorActionVariableName", &TKQExceptAction::FErrorActionVariableName)
      .OfType("TVariableName")
      .Help("The variable that gets the description of the action that has failed");
  c.Property("AppendErrors", &TKQExceptAction::FAppendErrors)
      .Default(false)
      .Help("Append the messages to those that errorsvariablename has already");
}

void TKQExceptAction::CheckProjectStructure() const {
  if (!IsOneOf(GetPrevBlockSibling(*this), {atTryAction}))
    throw EProjectStructure(u"Previous Sibling not Try Action"_s);
}

void TKQExceptAction::SetErrors(const QString& errorActionDescription, const QString& errors) {
  FErrorActionDescription = errorActionDescription;
  FErrors = errors;
}

void TKQExceptAction::ResetBuildStatus() {
  TKQExceptionBlockAction::ResetBuildStatus();
  FException = false;
  SetErrors({}, {});
}

bool TKQExceptAction::Execute() {
  if (!FException) {
    SetActionStatus(TKQActionStatus::bsCompletedSkipped);
    return true;
  }
  return Attempt({}, [this] { StoreErrors(); });
}

void TKQExceptAction::StoreErrors() {
  const auto isWanted = [this](const QString& variable) {
    return !variable.isEmpty() && CanStoreIn(variable);
  };
  if (isWanted(FErrorsVariableName)) {
    if (FAppendErrors)
      GetVariableNameSpace()->AppendToVariable(FErrorsVariableName, u"\r\n"_s, TMarkedText::Data(FErrors));
    else
      SetVariable(FErrorsVariableName, TMarkedText::Data(FErrors));
  }
  if (isWanted(FErrorActionVariableName))
    SetVariable(FErrorActionVariableName, TMarkedText::Data(FErrorActionDescription));
}

// Finally

void TKQFinallyAction::Describe(TClass<TKQFinallyAction, TKQExceptionBlockAction>& c) {
  c.StoredAs("action.finally")
      .Title("Finally")
      .Help(
          "Runs the actions in it in any case, whether those of the Try before it have failed or not. It "
          "also runs after Stop Run, but not when the host is stopped from outside, as by Ctrl+C or a "
          "shutdown: what must not stay has to be deleted at the start of a run, too.");
}

void TKQFinallyAction::CheckProjectStructure() const {
  if (!IsOneOf(GetPrevBlockSibling(*this), {atTryAction, atCatchAction}))
    throw EProjectStructure(u"Previous Sibling not Try or Except Action"_s);
}

// End

void TKQEndBlockAction::Describe(TClass<TKQEndBlockAction, TKQExceptionBlockAction>& c) {
  c.StoredAs("action.end").Title("End").Help("Stands behind the last Catch or Finally of a Try.");
}

void TKQEndBlockAction::CheckProjectStructure() const {
  if (!IsOneOf(GetPrevBlockSibling(*this), {atCatchAction, atFinallyAction}))
    throw EProjectStructure(u"Previous Sibling not Catch or Finally Action"_s);
}

void TKQEndBlockAction::StoreErrors(const QString& errorActionDescription, const QString& errors) {
  FErrorActionDescription = errorActionDescription;
  FErrors = errors;
}

void TKQEndBlockAction::ResetBuildStatus() {
  TKQExceptionBlockAction::ResetBuildStatus();
  FRunResult = true;
  FException = FStopBuild = false;
  StoreErrors({}, {});
}

QString TKQEndBlockAction::GetErrors() const {
  return FErrors.isEmpty() ? TKQExceptionBlockAction::GetErrors() : FErrors;
}

QString TKQEndBlockAction::GetErrorActionDescription() const {
  return FErrorActionDescription.isEmpty() ? TKQExceptionBlockAction::GetErrorActionDescription()
                                           : FErrorActionDescription;
}

}  // namespace Tarvo
