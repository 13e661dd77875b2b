#pragma once

#include "Actions/Interfaces.h"
#include "Project/ApplicationInstance.h"

namespace Tarvo {

// A project that is open for as long as an action of another one runs it. It posts its records where that one
// does, and its lists and actions have IDs of their own there.
//
// Where the user steps into the action, the host opens the project if it wants to show it.
class TIncludedProject {
 public:
  // With shared variables, the project has those that the action sees in the place of its own ones of the
  // same names. Else it only gets the environment of programs that the action starts. Raises when it cannot
  // be opened.
  TIncludedProject(TKQAction& action, const QString& fileName, bool sharesVariables);
  ~TIncludedProject() { Close(); }
  TIncludedProject(const TIncludedProject&) = delete;
  TIncludedProject& operator=(const TIncludedProject&) = delete;

  // Keeps the values that the project remembers, and hands its count of errors and the variables that it has
  // defined to the including one. False when something cannot be kept, which the action says then.
  bool Close() noexcept;

  // Of a project that shares its variables: programs that the run starts later get its own ones with MakeEnv,
  // too.
  void TakeEnvironment() const;

  const std::shared_ptr<TKQApplication>& GetInstance() const { return FInstance; }
  TKQProject& GetProject() const { return *FInstance->GetProject()->GetRootProject(); }
  TVariableNamespace& GetVariables() const { return *FInstance->GetVariableNameSpace(); }
  bool IsSteppedInto() const { return FIsSteppedInto; }

 private:
  void Open(const QString& fileName);
  void SetVariables();
  void ShareVariables();
  void TakeErrors();
  void TakeDefinedVariables();
  void Release();

  TKQAction& FAction;
  const std::shared_ptr<IKQActionContext> FContext;
  const std::shared_ptr<IKQApplicationInstance> FParent;
  const bool FSharesVariables, FIsSteppedInto;
  bool FIsOpenedByHost = false;
  std::shared_ptr<TKQApplication> FInstance;
  TNameMap<QString> FFormerIDs;
  std::vector<std::pair<QString, qint64>> FErrors;  // of the including project, by the names of the counters
};

}  // namespace Tarvo
