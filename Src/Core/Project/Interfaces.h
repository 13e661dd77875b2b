// The project, as folders below it and plug-ins see it.
#pragma once

#include <memory>

#include "Serialization/Common.h"

namespace Tarvo {

enum class TCryptoAlgorithm;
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
};

}  // namespace Tarvo
