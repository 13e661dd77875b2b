#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <QString>

namespace Tarvo {

class IVariable;

// Puts variables behind those that their default values refer to. Otherwise their order stays. Raises
// EVariableRecursionException for a circle of several variables; one that refers to itself is no matter of
// order.
std::vector<std::shared_ptr<IVariable>> InResetOrder(
    const std::vector<std::shared_ptr<IVariable>>& variables,
    const std::function<std::vector<std::shared_ptr<IVariable>>(const QString& text)>& findReferences);

}  // namespace Tarvo
