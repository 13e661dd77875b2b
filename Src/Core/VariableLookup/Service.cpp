#include "Project/Interfaces.h"
#include "VariableLookup/ExpressionExpander.h"
#include "VariableLookup/Interfaces.h"
#include "Variables/Namespace.h"

namespace Tarvo {

namespace {

// What variables and their namespaces need.
class TExpressionExpanderService : public IExpressionExpander {
 public:
  TMarkedText Expand(TVariableNamespace& variableNamespace, const QString& text,
                     bool raiseExceptions) const override {
    return TExpressionExpander::ExpandMarked(variableNamespace.GetProject().get(), &variableNamespace, text,
                                             raiseExceptions);
  }

  TVariables FindReferences(TVariableNamespace& variableNamespace, const QString& text) const override {
    const auto project = variableNamespace.GetProject();
    TVariables variables;
    Collect(ParseReferences(text, {variableNamespace, project.get(), {}}).References, variables);
    return variables;
  }

 private:
  static void Collect(const std::vector<TReference>& references, TVariables& variables) {
    for (const TReference& reference : references) {
      if (reference.Variable) variables.push_back(reference.Variable);
      for (const TFunctionCall& call : reference.Calls)
        for (const auto& argument : call.Arguments) Collect(argument, variables);
    }
  }
};

}  // namespace

const IExpressionExpander& ExpressionExpander() {
  static const TExpressionExpanderService service;
  return service;
}

}  // namespace Tarvo
