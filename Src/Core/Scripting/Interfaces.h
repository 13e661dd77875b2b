// Script engines, as folders below them see them.
#pragma once

#include <memory>

#include <QString>

namespace Tarvo {

class TKQAction;
class TScriptCall;

// Runs scripts of one language for one action, whose variables and objects they see. It is used and destroyed
// by the thread that has asked for it.
class IKQActionScriptEngine {
 public:
  virtual ~IKQActionScriptEngine() = default;

  virtual void SetDisableDebugger(bool disable) = 0;
  // Raises the error of a script that fails. The name is only for messages.
  virtual bool EvaluateScript(const QString& name, const QString& expression) = 0;
  // Together with the project's global script of the language. False, with the message, when it fails.
  virtual bool ExecuteScript(TScriptCall& call, const QString& globalScript, QString& errorMessage) = 0;
};

class IKQScriptEngineProvider {
 public:
  virtual ~IKQScriptEngineProvider() = default;

  // Raises when there is none for the language, whose letter case does not matter.
  virtual std::shared_ptr<IKQActionScriptEngine> GetScriptEngine(const QString& language,
                                                                 TKQAction& action) = 0;
};

IKQScriptEngineProvider& ScriptEngineProvider();

}  // namespace Tarvo
