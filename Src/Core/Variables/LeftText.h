#pragma once

#include <optional>

#include <QString>

namespace Tarvo {

// An object that ends with its script. Variables that still hold it then have the text that it leaves.
class ILeavesText {
 public:
  virtual ~ILeavesText() = default;
  virtual std::optional<QString> GetLeftText() const = 0;  // none before the end, or where it has no text
};

}  // namespace Tarvo
