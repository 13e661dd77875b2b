#include "ProjectObjects/FileSets/NaturalSort.h"

#include <algorithm>

#include "Utils/Text.h"

namespace Tarvo {

namespace {

// Takes the digits, or the characters up to the next digit, off the text.
QStringView TakeChunk(QStringView& text) {
  const bool digits = IsDigit(text.front());
  const auto end = std::ranges::find_if(text, [digits](QChar c) { return IsDigit(c) != digits; });
  const QStringView chunk = text.first(end - text.begin());
  text = text.sliced(chunk.size());
  return chunk;
}

QStringView WithoutLeadingZeros(QStringView digits) {
  return digits.sliced(std::ranges::find_if(digits, [](QChar c) { return c != u'0'; }) - digits.begin());
}

int CompareNumbers(QStringView left, QStringView right) {
  const QStringView a = WithoutLeadingZeros(left), b = WithoutLeadingZeros(right);
  if (a.size() != b.size()) return a.size() < b.size() ? -1 : 1;
  if (const int order = a.compare(b); order != 0) return order;
  return left.size() == right.size() ? 0 : left.size() > right.size() ? -1 : 1;
}

}  // namespace

int XPSortCompareStrings(QStringView left, QStringView right) {
  while (!left.isEmpty() && !right.isEmpty()) {
    const QStringView a = TakeChunk(left), b = TakeChunk(right);
    const bool number = IsDigit(a.front());
    if (number != IsDigit(b.front())) return number ? -1 : 1;
    const int order = number ? CompareNumbers(a, b) : CompareAscii(a, b);
    if (order != 0) return order;
  }
  return left.isEmpty() == right.isEmpty() ? 0 : left.isEmpty() ? 1 : -1;
}

}  // namespace Tarvo
