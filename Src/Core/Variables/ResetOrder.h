#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <QString>

namespace Tarvo {

class IVariable;

// Puts variables behind those that their default values refer to. Otherwise their order stays. A circle of
// several variables is handed over, but not one of macros, whose values are not needed yet; a variable that
// refers to itself is no matter of order.
std::vector<std::shared_ptr<IVariable>> InResetOrder(
    const std::vector<std::shared_ptr<IVariable>>& variables,
    const std::function<std::vector<std::shared_ptr<IVariable>>(const QString& text)>& findReferences,
    const std::function<void(const std::vector<std::shared_ptr<IVariable>>& circle)>& handleCircle);

}  // namespace Tarvo
