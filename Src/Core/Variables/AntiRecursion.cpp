#include "Variables/AntiRecursion.h"

#include "Utils/Text.h"
#include "Variables/Exceptions.h"

namespace Tarvo {

namespace {

constexpr int DeepestValue = 250;  // far more than anybody writes, and safe for the stack of any thread

thread_local const TVariableAntiRecursion* Innermost = nullptr;

}  // namespace

TVariableAntiRecursion::TVariableAntiRecursion(const IVariable& variable, QStringView message)
    : FVariable(variable.GetActualVariable()), FOuter(Innermost), FDepth(FOuter ? FOuter->FDepth + 1 : 1) {
  if (IsMarked(variable)) throw EVariableRecursionException(message.toString() + variable.GetName());
  if (FDepth > DeepestValue)
    throw EVariableRecursionException(u"Too many variables refer to each other, one after the other : "_s +
                                      variable.GetName());
  Innermost = this;
}

TVariableAntiRecursion::~TVariableAntiRecursion() { Innermost = FOuter; }

bool TVariableAntiRecursion::IsMarked(const IVariable& variable) {
  const IVariable* actual = &variable.GetActualVariable();
  for (const auto* scope = Innermost; scope; scope = scope->FOuter)
    if (&scope->FVariable == actual) return true;
  return false;
}

}  // namespace Tarvo
