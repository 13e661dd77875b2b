#pragma once

#include <vector>

#include <QString>

namespace Tarvo {

// A stack of texts that refuses a text already on it, without regard to letter case. Hosts use it to notice
// that something leads back to itself.
class TKQAntiRecursionStack {
 public:
  bool TryPush(const QString& text);
  QString Pop();  // empty when the stack is
  void Clear() { FStack.clear(); }

 private:
  std::vector<QString> FStack;
};

}  // namespace Tarvo
