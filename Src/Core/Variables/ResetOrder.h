#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <QString>

namespace Tarvo {

class IVariable;

// Puts variables behind those that their default values refer to. Otherwise their order stays. A circle of
// several variables raises EVariableRecursionException if wanted, but not with a macro in it, whose value is
// not needed yet; one that refers to itself is no matter of order.
std::vector<std::shared_ptr<IVariable>> InResetOrder(
    const std::vector<std::shared_ptr<IVariable>>& variables,
    const std::function<std::vector<std::shared_ptr<IVariable>>(const QString& text)>& findReferences,
    bool raiseExceptions);

}  // namespace Tarvo
