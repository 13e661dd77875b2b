// The project and the run that it is in, as folders below them and plug-ins see them.
#pragma once

#include <memory>

#include "Serialization/Common.h"

namespace Tarvo {

enum class TCryptoAlgorithm;
class IMessageChannel;
class TKQLogReceiver;
class TKQProject;
class TKQProjectObjectList;
class TVariableNamespace;

// An action list, one of a project's children: a named tree of actions with parameters and dependencies.
class ITarget : public TSerializableObject {
 public:
  virtual QString GetTargetID() const = 0;  // what Run Action List actions refer to
  virtual QString GetListName() const = 0;
  virtual void SetListName(const QString& name) = 0;
  virtual void SetIsMain(bool isMain) = 0;       // the list that a run starts with
  virtual qsizetype GetActionCount() const = 0;  // on all levels
  virtual bool HasActions() const = 0;           // at least one of the first level can run
};

// What a project remembers from run to run, in a file beside its own.
class IKQProjectInfo {
 public:
  virtual ~IKQProjectInfo() = default;

  // Values of an action, by its original ID. An empty value is none.
  virtual void ActionPersistValue(const QString& actionID, const QString& name, const QString& value) = 0;
  virtual QString ActionRetrieveValue(const QString& actionID, const QString& name) const = 0;
  virtual void ActionClearPersistValues(const QString& actionID) = 0;
};

// One open project. A project proxy is another one: it lets a copy of an action list register file sets and
// other objects of its own, and passes everything else on to the project.
class IKQProject : public TSerializableObject {
 public:
  virtual QString GetName() const = 0;
  virtual QString GetFileName() const = 0;  // empty for a new project
  virtual QString GetProjectID() const = 0;
  virtual QString GetEditPassword() const = 0;              // empty when there is none
  virtual TCryptoAlgorithm GetCryptoAlgorithm() const = 0;  // of all values that the project stores encrypted
  virtual std::shared_ptr<TVariableNamespace> GetVariables() const = 0;
  // File sets, property sets and other named objects. A proxy has a list of its own, which falls back on the
  // project's.
  virtual std::shared_ptr<TKQProjectObjectList> GetProjectObjectList() const { return nullptr; }
  virtual void RemoveActionList(const ITarget& list) = 0;
  virtual std::shared_ptr<IKQProjectInfo> GetProjectInfo() const {
    return nullptr;
  }  // none: it keeps nothing

  // The project itself, with all that it can do, for those who see its class (Project/Project.h).
  virtual std::shared_ptr<TKQProject> GetRootProject() { return nullptr; }
};

// An open project with the channels and the variables of its runs. A project that another one includes has an
// instance of its own.
class IKQApplicationInstance {
 public:
  virtual ~IKQApplicationInstance() = default;

  virtual std::shared_ptr<IKQProject> GetProject() const = 0;             // none when nothing is open
  virtual std::shared_ptr<IKQApplicationInstance> GetParent() const = 0;  // that of the including project
  virtual QString GetProjectFileName() const = 0;                         // empty for a new project
  virtual bool GetModified() const = 0;
  virtual void SetModified(bool modified) = 0;
  virtual bool GetIsInteractive() const = 0;  // somebody sits in front of it

  // The innermost namespace that all action lists share.
  virtual std::shared_ptr<TVariableNamespace> GetVariableNameSpace() const = 0;
  // An included project posts the events of its actions where the including one does.
  virtual std::shared_ptr<IMessageChannel> GetActionMessageChannel() const = 0;
  virtual std::shared_ptr<IMessageChannel> GetVariableMessageChannel() const = 0;
  // What records its runs, which for an included project is that of the including one; none without a log.
  virtual std::shared_ptr<TKQLogReceiver> GetLogReceiver() const { return nullptr; }

  // The object ID of the action list that the run started with.
  virtual QString GetEntryActionListID() const = 0;
  virtual void SetEntryActionListID(const QString& id) = 0;
};

}  // namespace Tarvo
