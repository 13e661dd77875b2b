// The namespaces of variables, and how names are found along their chain.
#pragma once

#include <atomic>
#include <unordered_map>
#include <vector>

#include "Messaging/Interfaces.h"
#include "Utils/Guarded.h"
#include "Utils/NameMap.h"
#include "Utils/StringList.h"
#include "Variables/Interfaces.h"

namespace Tarvo {

class IKQProject;

// What a new variable begins with.
struct TVariableDefinition {
  QString Name;
  QString GroupName;
  TVariableType Type = TVariableType::btVariant;
  QString FormatString;
  QString DefaultValue;  // and first value, as it stands
  bool MakeEnv = false;
  bool IsMacro = false;
  bool IsPersistent = false;
  QString ObjectID;  // a new one when empty
  QString Comment;
};

// Which variables of a chain are reset, and how.
struct TVariableReset {
  // Gives a default value of that namespace expanded. Without it, the namespace does so itself.
  std::function<TMarkedText(TVariableNamespace& variableNamespace, const QString& defaultValue)> Expand;
  // Else a value that cannot be expanded, or that the run can still make right, is reported as an omission
  // and stays as it is written, so that whatever needs it fails.
  bool RaiseExceptions = true;
  TVariableScopes ExcludedScopes;
  bool ThisNamespaceOnly = false;  // else the namespaces around it come first
};

// The variables of one scope, inside another namespace: local variables in the parameters of an action list,
// these in the project's, these in the application's, these in the environment. An inner variable hides an
// outer one of the same name. Any number of threads may use a namespace; no lock is held while a value is
// computed.
//
// Names are found without regard to letter case. In an environment, several may differ in nothing else; then
// the one that is written like the name counts.
//
// The outermost namespace is the environment of a run. It begins as a copy of that of the process, which
// stays as it is, so that projects which run side by side do not meet there.
class TVariableNamespace : public TSerializableObject {
 public:
  static void Describe(TClass<TVariableNamespace, TSerializableObject>& c);
  void GetChildren(const TSerializeChildProc& proc) const override;
  bool AddChildObject(const std::shared_ptr<TSerializableObject>& child) override;

  QString GetName() const { return FState.Lock()->Name; }
  void SetName(const QString& name) { FState.Lock()->Name = name; }
  TVariableScope GetNameSpaceScope() const { return FScope; }
  void SetNameSpaceScope(TVariableScope scope) { FScope = scope; }

  // The parent is not kept alive. A namespace takes over the message channel of its new parent.
  std::shared_ptr<TVariableNamespace> GetParentNamespace() const { return FState.Lock()->Parent.lock(); }
  void SetParentNamespace(const std::shared_ptr<TVariableNamespace>& value);
  std::shared_ptr<TVariableNamespace> GetRootVariableNamespace();

  // Where there is none here, the parent's.
  std::shared_ptr<IKQProject> GetProject() const;
  void SetProject(const std::shared_ptr<IKQProject>& project) { FState.Lock()->Project = project; }
  std::shared_ptr<IMessageChannel> GetMessageChannel() const;
  void SetMessageChannel(const std::shared_ptr<IMessageChannel>& channel) {
    FState.Lock()->Channel = channel;
  }

  // Look a name up here, and then outwards. None when there is nothing of that name.
  std::shared_ptr<IVariable> ResolveVariable(QStringView name) const;
  std::shared_ptr<IVariable> ResolveVariable(QStringView namespaceName, QStringView name);
  std::shared_ptr<IVariable> ResolveVariable(TVariableScope scope, QStringView name);
  std::shared_ptr<TVariableNamespace> ResolveNamespace(QStringView name);
  std::shared_ptr<TVariableNamespace> ResolveNamespace(TVariableScope scope);
  bool IsVariableDefined(QStringView name) const { return ResolveVariable(name) != nullptr; }

  // Only the variables of this namespace; the list is sorted by name.
  std::shared_ptr<IVariable> GetVariable(QStringView name) const;
  bool ContainsVariable(QStringView name) const { return GetVariable(name) != nullptr; }
  std::vector<std::shared_ptr<IVariable>> Variables() const;
  std::vector<QString> GetVariableGroupNames() const;
  qsizetype GetCount() const { return qsizetype(FState.Lock()->Variables.size()); }

  // The variables that can be seen from here, the nearest first. No scopes mean all of them.
  std::vector<std::shared_ptr<IVariable>> AllVariables(TVariableScopes scopes = {}) const;
  std::vector<std::shared_ptr<IVariable>> AllPasswords() const;  // also those that are hidden

  // What programs that start here get besides the environment of the process: lines NAME=VALUE of all that
  // the run has changed in its own, and of the variables with MakeEnv that can be seen from here.
  TStringList GetEnvironment();
  // Gives such lines to the environment of the run. Where it has no variable of a name, only programs get the
  // value: a script that has a name for itself does not find it taken.
  void AddToEnvironment(const TStringList& lines);

  bool IsVariableOverriding(QStringView name) const;  // it hides an outer one
  // Whether one of this namespace is hidden from an inner namespace.
  bool IsVariableOverridden(const std::shared_ptr<TVariableNamespace>& inner, QStringView name) const;
  // The variable that this one, found from here, hides.
  std::shared_ptr<IVariable> FindOverridden(const IVariable& variable) const;

  // By name, along the chain. An undefined variable is an empty text, and setting it does nothing. Every
  // change is posted on the message channel, followed by the macros, which may depend on it.
  TVariant GetVariableValue(QStringView name) const;
  void SetVariableValue(QStringView name, const TVariant& value);
  void SetSecretValue(QStringView name, const QString& secret);  // see TCustomVariable::SetSecret
  void ChangeVariable(QStringView name, const std::function<TVariant(const TVariant& value)>& newValue);
  void AppendToVariable(QStringView name, const QString& separator, const TVariant& value);
  TVariableType GetVariableType(QStringView name) const;  // btVariant when undefined
  bool CanConvertToString(QStringView name) const;

  // A variable that is added replaces one of the same name.
  void AddVariable(const std::shared_ptr<IVariable>& variable);
  std::shared_ptr<IVariable> AddVariable(const TVariableDefinition& definition);
  // Into the application's namespace of the chain.
  void AddSystemVariable(const QString& name, const QString& defaultValue, const QString& comment,
                         const QString& groupName = {}, TVariableType type = TVariableType::btVariant);
  void RemoveVariable(QStringView name);
  void Clear() { ReplaceVariables({}); }
  // In one step: nobody sees the namespace half filled.
  void ReplaceVariables(const std::vector<std::shared_ptr<IVariable>>& variables);
  void Assign(TVariableNamespace& source);  // name, scope, channel and the variables themselves

  // Lets a variable of another chain be read and set under its name, in the namespace of the scope. The
  // answer is the variable that it hides, if any. RemoveProxies brings that back; files hold it, never the
  // proxy.
  std::shared_ptr<IVariable> InsertProxyOf(const std::shared_ptr<IVariable>& variable, TVariableScope scope);
  void RemoveProxies();

  // Gives variables their expanded default values, each after those that it refers to. The application's
  // namespace is never reset.
  void ResetVariables(const TVariableReset& options = {}) { DoReset(options, true); }
  void ResetNonProxyVariables(const TVariableReset& options = {}) { DoReset(options, false); }
  TMarkedText ExpandExpressionFunc(const QString& text, bool raiseExceptions);

  std::shared_ptr<TVariableNamespace> Copy() const;  // shares the variables, which stay linked here
  // Has variables of its own. Its project is that of the parent.
  virtual std::shared_ptr<TVariableNamespace> ThreadSafeClone() const;

  // A variable has become a macro or a password, or ceased to be one.
  static void NoteChangedKind();
  // Another number means that there may be another password somewhere, or one with another value. Only
  // those that are computed change without it.
  static quint64 GetPasswordChanges();
  static void NoteChangedPassword();
  // Programs get another value, or one of another variable.
  static void NoteChangedForPrograms();

 private:
  using TVariableList = std::vector<std::shared_ptr<IVariable>>;
  using TVariableMap = std::unordered_multimap<QString, std::shared_ptr<IVariable>, TNameHash, TNameEqual>;

  struct TState {
    QString Name = QStringLiteral("No name");
    std::weak_ptr<TVariableNamespace> Parent;
    std::weak_ptr<IKQProject> Project;
    std::shared_ptr<IMessageChannel> Channel;
    TVariableMap Variables;
    qsizetype LongestName = 0;  // no name is longer
    TStringList Added;          // of an environment: what only programs get

    // The macros and passwords along the chain, and which changes that takes into account.
    mutable std::shared_ptr<const TVariableList> Special;
    mutable quint64 SpecialAsOf = 0;
    // The same for what programs get, or for its variables where some of them are computed each time. Their
    // values may hold this namespace.
    TStringList ForPrograms;
    std::vector<std::weak_ptr<IVariable>> ComputedForPrograms;
    quint64 ForProgramsAsOf = 0;

    std::shared_ptr<IVariable> GetVariable(QStringView name) const;
    void ForgetSpecial();
    void NoteChanged(const IVariable& variable);  // it has come or goes
  };

  static TVariableMap::const_iterator Find(const TVariableMap& variables, QStringView name);
  void Link(IVariable& variable);
  void Insert(TState& state, const QString& name, const std::shared_ptr<IVariable>& variable) const;
  bool IsTaken(const QString& name) const;
  std::shared_ptr<const TVariableList> SpecialVariables() const;
  TStringList CollectEnvironment(const TVariableList& variables);

  void PostChange(const IVariable& variable, const TVariant& value) const;
  void AnnounceMacros(IMessageChannel& channel) const;
  void DoReset(const TVariableReset& options, bool withProxies);

  TGuarded<TState> FState;
  std::atomic<TVariableScope> FScope = TVariableScope::vtLocal;
};

}  // namespace Tarvo
