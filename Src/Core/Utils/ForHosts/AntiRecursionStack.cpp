#include "Utils/ForHosts/AntiRecursionStack.h"

#include <algorithm>

#include "Utils/Text.h"

namespace Tarvo {

bool TKQAntiRecursionStack::TryPush(const QString& text) {
  if (std::ranges::any_of(FStack, [&](const QString& other) { return SameLetters(other, text); }))
    return false;
  FStack.push_back(text);
  return true;
}

QString TKQAntiRecursionStack::Pop() {
  if (FStack.empty()) return {};
  const QString top = FStack.back();
  FStack.pop_back();
  return top;
}

}  // namespace Tarvo
