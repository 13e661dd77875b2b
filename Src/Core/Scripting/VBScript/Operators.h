// The operators of VBScript on values of any kind.
#pragma once

#include "Scripting/VBScript/Value.h"

namespace Tarvo::VBScript {

// Whole numbers grow into the next kind that can hold the result. Null makes the result Null.
TValue Add(const TValue& left, const TValue& right);  // joins two texts
TValue Subtract(const TValue& left, const TValue& right);
TValue Multiply(const TValue& left, const TValue& right);
TValue Divide(const TValue& left, const TValue& right);
TValue DivideWhole(const TValue& left, const TValue& right);
TValue Modulo(const TValue& left, const TValue& right);
TValue Power(const TValue& left, const TValue& right);
TValue Negate(const TValue& value);

// Bit by bit. Null counts as unknown: it makes no difference where the other operand decides.
TValue And(const TValue& left, const TValue& right);
TValue Or(const TValue& left, const TValue& right);
TValue Xor(const TValue& left, const TValue& right);
TValue Eqv(const TValue& left, const TValue& right);
TValue Imp(const TValue& left, const TValue& right);
TValue Not(const TValue& value);

TValue Is(const TValue& left, const TValue& right);  // the same object

enum class TOrder { Less, Equal, Greater, Unknown };

// A number is less than any text, unless one of the two is written into the script: then the other is
// converted to its kind.
TOrder Compare(const TValue& left, const TValue& right, bool isLeftLiteral = false,
               bool isRightLiteral = false);

inline TOrder CompareNumbers(auto left, auto right) {
  return left < right ? TOrder::Less : left > right ? TOrder::Greater : TOrder::Equal;
}

// What loops do in every turn, without a call where both are whole numbers.
inline TValue AddQuickly(const TValue& left, const TValue& right) {
  if (!left.IsShortWhole() || !right.IsShortWhole()) return Add(left, right);
  return TValue::Whole(left.GetWhole() + right.GetWhole(), std::max(left.GetKind(), right.GetKind()));
}
inline TOrder CompareQuickly(const TValue& left, const TValue& right) {
  return left.IsWhole() && right.IsWhole() ? CompareNumbers(left.GetWhole(), right.GetWhole())
                                           : Compare(left, right);
}

}  // namespace Tarvo::VBScript
