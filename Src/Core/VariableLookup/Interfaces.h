// What the folder Variables needs of the expression language.
#pragma once

#include <memory>
#include <vector>

#include <QString>

namespace Tarvo {

class IVariable;
class TVariableNamespace;

// Expands texts in a namespace and its project. A service: the engine registers the one there is.
class IExpressionExpander {
 public:
  virtual ~IExpressionExpander() = default;

  virtual QString Expand(const TVariableNamespace& variableNamespace, const QString& text,
                         bool raiseExceptions) const = 0;
  // The variables that the text refers to. Their values are not read.
  virtual std::vector<std::shared_ptr<IVariable>> FindReferences(const TVariableNamespace& variableNamespace,
                                                                 const QString& text) const = 0;
};

}  // namespace Tarvo
