// The order in which people expect names with numbers in them: file2 before file10.
#pragma once

#include <QStringView>

namespace Tarvo {

// Negative, 0 or positive. Numbers stand before other text and are compared by value, of equal ones the one
// with more leading zeros first; other text without regard to the case of A to Z. What begins like a longer
// name stands behind it: a1b, a1, a.
int XPSortCompareStrings(QStringView left, QStringView right);

}  // namespace Tarvo
