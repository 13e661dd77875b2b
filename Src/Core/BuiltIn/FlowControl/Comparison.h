// How If .. Then compares two texts.
#pragma once

#include <compare>
#include <optional>

#include <QString>

#include "Utils/Enums.h"

namespace Tarvo {

enum class TKQIfOperator {
  coEqual,
  coNotEqual,
  coLessThan,
  coLessThanOrEqual,
  coGreaterThan,
  coGreaterThanOrEqual,
  coRegExpMatch,
  coNotRegExpMatch,
  coIsSubstring,
  coNotSubstring,
  coIsCSVMember,
  coNotCSVMember,
  coStartsWith,
  coNotStartsWith,
  coEndsWith,
  coNotEndsWith
};

// What the texts were taken for.
enum class TKQIfComparisonType { ctString, ctInteger, ctFloat, ctBoolean, ctDateTime };

// An operator as people read it, and as projects store it.
QString GetOperatorString(TKQIfOperator comparison);
QString ListOperatorStrings();  // all of them, with commas
std::optional<TKQIfOperator> FindOperator(QStringView text);
TKQIfOperator GetOperatorFromString(QStringView text);  // what is no operator counts as "="

QString GetComparisonTypeName(TKQIfComparisonType type);  // such as "floating point"

// The first six operators ask for an order, the others look for one text in the other.
inline bool IsRelational(TKQIfOperator comparison) {
  return comparison <= TKQIfOperator::coGreaterThanOrEqual;
}
bool IsTrueOf(std::partial_ordering order, TKQIfOperator comparison);
bool FindsText(const QString& left, TKQIfOperator comparison, const QString& right);

// The order of two values: as numbers or Booleans where both texts are some, else as texts without regard to
// the case of A to Z.
std::partial_ordering CompareValues(const QString& left, const QString& right, TKQIfComparisonType& type);

}  // namespace Tarvo
