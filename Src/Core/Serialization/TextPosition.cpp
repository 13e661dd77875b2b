#include "Serialization/TextPosition.h"

#include "Utils/Text.h"

namespace Tarvo {

int TTextPosition::CompareTo(const TTextPosition& other) const {
  if (Line != other.Line) return Line < other.Line ? 1 : -1;
  if (Character != other.Character) return Character < other.Character ? 1 : -1;
  return 0;
}

TTextPosition TTextPosition::First(const TTextPosition& left, const TTextPosition& right) {
  return left.CompareTo(right) >= 0 ? left : right;
}

TTextPosition TTextPosition::Last(const TTextPosition& left, const TTextPosition& right) {
  return left.CompareTo(right) >= 0 ? right : left;
}

QString TTextPosition::ToString() const {
  return Format(u"( Char :%d, Line:%d, Offset:%d) ", Character, Line, Offset);
}

QString TTextPosition::Describe() const {
  return Character < 1 ? Format(u"(line %d)", Line) : Format(u"(line %d, character %d)", Line, Character);
}

TTextRange TTextRange::Union(const TTextRange& left, const TTextRange& right) {
  return {std::min(left.GetFirstOffset(), right.GetFirstOffset()),
          std::max(left.GetLastOffset(), right.GetLastOffset())};
}

bool TTextRange::Contains(qsizetype offset) const {
  if (EndOffset == -1) return offset == StartOffset;
  return GetFirstOffset() <= offset && offset <= GetLastOffset();
}

bool TTextRange::IntersectsWith(const TTextRange& other) const {
  return GetFirstOffset() <= other.GetLastOffset() && other.GetFirstOffset() <= GetLastOffset();
}

bool TTextRange::BordersOn(const TTextRange& other) const {
  return other.StartOffset == EndOffset || other.EndOffset == StartOffset;
}

int TTextRange::CompareTo(const TTextRange& other) const {
  const qsizetype first = GetFirstOffset(), second = other.GetFirstOffset();
  return first == second ? 0 : first < second ? 1 : -1;
}

bool TTextRange::IsEqualTo(const TTextRange& other) const {
  return GetFirstOffset() == other.GetFirstOffset() && GetLastOffset() == other.GetLastOffset();
}

QString TTextRange::ToString() const { return Format(u"(%d,%d)", StartOffset, EndOffset); }

TTextPositionRange TTextPositionRange::Union(const TTextPositionRange& left,
                                             const TTextPositionRange& right) {
  return {left.GetNormalised().Start, right.GetNormalised().End};
}

QString TTextPositionRange::ToString() const {
  return u'[' + Start.ToString() + u',' + End.ToString() + u')';
}

}  // namespace Tarvo
