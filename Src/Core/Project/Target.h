// The action lists of a project.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

#include "Project/Dependencies.h"
#include "Project/Interfaces.h"
#include "Stepping/Types.h"
#include "Utils/Guarded.h"
#include "Variables/Namespace.h"
#include "Variables/Variable.h"

namespace Tarvo {

class TKQAction;
class TKQActionValidateErrorList;
class TRootAction;

enum class TTargetParamType { paString, paInteger, paFloat, paBoolean, paDateTime };

// One parameter of an action list: a variable that gets a value whenever the list is called.
class TTargetParameter : public TCustomVariable {
 public:
  static void Describe(TClass<TTargetParameter, TCustomVariable>& c);
  TTargetParameter() { SetParamType(TTargetParamType::paString); }

  TTargetParamType GetParamType() const { return FParamType; }
  void SetParamType(TTargetParamType type);  // and the type of the variable
  const QString& GetReturnValueToVariable() const { return FReturnValueTo; }
  void SetReturnValueToVariable(const QString& name) { FReturnValueTo = name; }
  int GetDisplayOrder() const { return FDisplayOrder; }
  void SetDisplayOrder(int order) { FDisplayOrder = order; }

  TVariableScope GetVariableScope() const override { return TVariableScope::vtParameters; }
  std::shared_ptr<IVariable> Clone() const override;

 private:
  TTargetParamType FParamType;
  QString FReturnValueTo;
  int FDisplayOrder = 0;
};

// The parameters of an action list. They are the innermost variables that all of its actions see.
class TTargetParametersCollection : public TVariableNamespace {
 public:
  static void Describe(TClass<TTargetParametersCollection, TVariableNamespace>& c);
  TTargetParametersCollection();
  bool AddChildObject(const std::shared_ptr<TSerializableObject>& child) override;

  std::shared_ptr<TTargetParameter> AddNewParameter(const QString& name);
  std::shared_ptr<TTargetParameter> GetParamByName(QStringView name) const;  // none when there is none
  std::vector<std::shared_ptr<TTargetParameter>> ToList() const;             // by name

  std::shared_ptr<TVariableNamespace> ThreadSafeClone() const override { return Clone(); }
  std::shared_ptr<TTargetParametersCollection> Clone() const;
};

// One action list: its actions below an invisible root, its parameters, and the lists that run before it.
class TTarget : public ITarget {
 public:
  static void Describe(TClass<TTarget, ITarget>& c);
  TTarget();
  void GetChildren(const TSerializeChildProc& proc) const override;
  bool AddChildObject(const std::shared_ptr<TSerializableObject>& child) override;
  void Loaded() override;

  QString GetTargetID() const override { return FTargetID; }
  void SetTargetID(const QString& id) { FTargetID = id; }
  void GenerateNewID();  // for the list and the object
  QString GetListName() const override { return FName; }
  void SetListName(const QString& name) override { FName = name; }
  bool GetIsMain() const { return FIsMain; }
  void SetIsMain(bool isMain) override { FIsMain = isMain; }
  void SetProject(const std::shared_ptr<IKQProject>& project);  // with all that the list holds

  const std::shared_ptr<TRootAction>& GetRootAction() const { return FRootAction; }
  const std::shared_ptr<TTargetParametersCollection>& GetParameters() const { return FParameters; }
  const std::shared_ptr<TTargetDependencies>& GetDependencies() const { return FDependencies; }

  void VisitActions(const std::function<void(TKQAction&)>& visit) const;  // the root first
  qsizetype GetActionCount() const override;
  bool HasActions() const override;
  // The first one, the root included; none when there is none.
  std::shared_ptr<TKQAction> FindActionByID(const QString& id) const;
  std::shared_ptr<TKQAction> FindActionByOriginalID(const QString& id) const;
  std::shared_ptr<TKQAction> FindActionByDescription(const QString& description) const;
  void Clear();  // removes all actions
  bool ValidateActionList(const std::shared_ptr<IKQApplicationInstance>& instance,
                          TKQActionValidateErrorList& errors);
  void ReloadAllCustomActionsFromPackageDefs();
  void ResetLocalVariablesForDesignTime();

  // A list for some actions that run apart from the others of their list. It has the ID of that list.
  static std::shared_ptr<TTarget> CreatePseudoTarget(const QString& targetID,
                                                     const std::shared_ptr<TVariableNamespace>& variables);
  bool GetIsPseudoActionList() const { return FIsPseudo; }
  // A copy that can run beside this list, with the same ID. It keeps its root object alive, a project proxy
  // (none: the project of this list). Its parameters see the given variables.
  std::shared_ptr<TTarget> Clone(const std::shared_ptr<IKQProject>& newRoot,
                                 const std::shared_ptr<TVariableNamespace>& variables) const;

  // What is known of the list in a run of its project.
  void Reset();  // before a run
  TTargetState GetStatus() const { return FStatus; }
  void SetStatus(TTargetState status) { FStatus = status; }
  int GetRunInstance() const { return FRunInstance; }  // which run of it this is, from 1
  void SetRunInstance(int instance) { FRunInstance = instance; }
  void IncRunInstance() { ++FRunInstance; }
  bool GetIsIncluded() const { return FIsIncluded; }  // it belongs to a project that another one includes
  void SetIsIncluded(bool isIncluded) { FIsIncluded = isIncluded; }
  // The action that has called the list, and the number of its run; empty for none.
  const QString& GetParentID() const { return FParentID; }
  int GetParentInstance() const { return FParentInstance; }
  void SetParentAction(const QString& id, int instance) {
    FParentID = id;
    FParentInstance = instance;
  }

 private:
  void LinkParameters();

  QString FTargetID, FName, FParentID;
  std::shared_ptr<TTargetParametersCollection> FParameters = New<TTargetParametersCollection>();
  std::shared_ptr<TRootAction> FRootAction;
  bool FHasReadRoot = false;
  std::shared_ptr<TKQAction> FOldRoot;  // older files have an ordinary action as root
  std::shared_ptr<TTargetDependencies> FDependencies = New<TTargetDependencies>();
  std::shared_ptr<IKQProject> FProxy;
  bool FIsMain = false, FIsPseudo = false, FIsIncluded = false;
  int FParentInstance = 0;
  std::atomic<int> FRunInstance = 0;
  std::atomic<TTargetState> FStatus = TTargetState::asStopped;
};

// The action lists of a project, in their order. Any thread may look one up. Letter case does not matter.
class TTargetCollection : public TSerializableObject {
 public:
  static void Describe(TClass<TTargetCollection, TSerializableObject>& c);
  void GetChildren(const TSerializeChildProc& proc) const override;
  // A list named "Default" becomes the first one, and replaces the empty one of a new project.
  bool AddChildObject(const std::shared_ptr<TSerializableObject>& child) override;

  std::vector<std::shared_ptr<TTarget>> ToList() const { return FState.Lock()->Lists; }
  std::vector<std::shared_ptr<TTarget>> GetOwnLists() const;  // those that PushTarget replaces, too
  qsizetype GetCount() const { return std::ssize(FState.Lock()->Lists); }
  std::shared_ptr<TTarget> GetListByIndex(qsizetype index) const { return FState.Lock()->Lists.at(index); }
  // None when there is none.
  std::shared_ptr<TTarget> GetListByName(QStringView name) const;
  std::shared_ptr<TTarget> GetListByTargetID(QStringView id) const;
  std::shared_ptr<TTarget> GetStartActionList() const { return GetListByName(u"Default"); }
  bool HasRootAction(const TKQAction& action) const;  // of one of its own lists

  std::shared_ptr<TTarget> AddNewActionList(const QString& name);  // raises when the name is taken
  void Add(const std::shared_ptr<TTarget>& list) { Insert(list, GetCount()); }
  // Before the list that stands there, or at the end.
  void Insert(const std::shared_ptr<TTarget>& list, qsizetype index);
  void RemoveActionList(const ITarget& list);  // while it runs, the project keeps the objects that it defines
  void RunEnded();                             // then they go
  void Swap(qsizetype index1, qsizetype index2);
  void Reset();  // to one empty list, "Default"
  void SetProject(const std::shared_ptr<IKQProject>& project);

  // Puts another list in the place of the one with the same ID, and takes it away again, if it is still
  // there. Files never see it.
  void PushTarget(const std::shared_ptr<TTarget>& target);
  void PopTarget(const TTarget& target);

 private:
  struct TState {
    std::vector<std::shared_ptr<TTarget>> Lists;
    std::unordered_map<const ITarget*, std::shared_ptr<TTarget>> Displaced;  // by the list in their place
    std::weak_ptr<IKQProject> Project;
    std::weak_ptr<TTarget> NewList;                 // that of a new project
    std::vector<std::shared_ptr<TTarget>> Leaving;  // removed while they ran

    std::shared_ptr<TTarget> GetOwnList(const std::shared_ptr<TTarget>& list) const;
  };

  TGuarded<TState> FState;
};

}  // namespace Tarvo
