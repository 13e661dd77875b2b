// The two outermost namespaces: the environment and the predefined variables.
#pragma once

#include "Variables/Namespace.h"

namespace Tarvo {

// Holds the originals, one for the whole process. Each application instance works with copies, which it can
// fill again. Plug-ins add their variables to the application's namespace.
class TCoreGlobalVariableNamespaceManager {
 public:
  TCoreGlobalVariableNamespaceManager();
  const std::shared_ptr<TVariableNamespace>& GetSystemVariableNamespace() const { return FSystemVariables; }
  const std::shared_ptr<TVariableNamespace>& GetEnvironmentVariableNamespace() const {
    return FEnvironmentVariables;
  }

  // Give a namespace copies of the originals.
  void ReloadEnvironmentVariables(TVariableNamespace& variableNamespace) const;
  void ReloadSystemVariables(TVariableNamespace& variableNamespace) const;

 private:
  const std::shared_ptr<TVariableNamespace> FSystemVariables, FEnvironmentVariables;
};

// For hosts that let people name things. Letter case does not matter.
bool IsProtectedVariable(QStringView name);  // one that the engine sets itself
bool IsReservedWord(QStringView name);       // the name of a namespace

// Whether it is one of the predefined variables that say where the project is. A file may have any name, so
// their values are no expressions.
bool IsProjectPath(const IVariable& variable);

TCoreGlobalVariableNamespaceManager& GlobalVariableNamespaces();

}  // namespace Tarvo
