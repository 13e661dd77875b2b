#pragma once

#include "VariableLookup/StringExpand.h"

namespace Tarvo {

// Expands the texts of options, which belong to no project: they see the environment and the predefined
// variables.
class TOptionStringExpand : public IStringExpand {
 public:
  QString ExpandString(const QString& value, bool raiseExceptions) const override;
  QString ExpandStringWithDefaultValues(const QString& value, bool raiseExceptions) const override;
  std::vector<std::shared_ptr<IVariable>> GetVariablesList(const TVariableFilter& filter) const override;
  TStringList GetVariablesNameDefaultValuePairs() const override;
};

}  // namespace Tarvo
