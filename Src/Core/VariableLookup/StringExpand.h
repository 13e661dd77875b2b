#pragma once

#include <memory>
#include <vector>

#include "Utils/StringList.h"
#include "Variables/Types.h"

namespace Tarvo {

class IVariable;
class TVariableNamespace;

// Which variables an editor offers.
struct TVariableFilter {
  bool UpdatableOnly = false;  // no macros, and none that only the engine sets
  TVariableScopes Scopes;      // of those that can be updated; empty: local, parameters, project, environment
  TVariableTypes Types;        // empty: all
};

// The variables that can be seen from the namespace and pass the filter, the nearest first.
std::vector<std::shared_ptr<IVariable>> ListVariables(const TVariableNamespace& variableNamespace,
                                                      const TVariableFilter& filter);

// What editors of options and of actions ask while somebody types a text with references.
class IStringExpand {
 public:
  virtual ~IStringExpand() = default;

  virtual QString ExpandString(const QString& value, bool raiseExceptions) const = 0;
  virtual QString ExpandStringWithDefaultValues(const QString& value, bool raiseExceptions) const = 0;
  virtual std::vector<std::shared_ptr<IVariable>> GetVariablesList(const TVariableFilter& filter) const = 0;
  virtual TStringList GetVariablesNameDefaultValuePairs() const = 0;  // sorted lines name=value
};

}  // namespace Tarvo
