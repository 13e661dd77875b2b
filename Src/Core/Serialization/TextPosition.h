// Places in a text. Offsets, lines and characters of a line count from 1.
#pragma once

#include <algorithm>
#include <cstdlib>

#include <QString>

namespace Tarvo {

// A place before a character. One without a line is empty.
struct TTextPosition {
  qsizetype Offset = -1;
  qsizetype Line = -1;
  qsizetype Character = -1;

  static TTextPosition Zero() { return {0, 0, 0}; }
  static TTextPosition First(const TTextPosition& left, const TTextPosition& right);
  static TTextPosition Last(const TTextPosition& left, const TTextPosition& right);

  bool IsEmpty() const { return Line == -1; }
  int CompareTo(const TTextPosition& other) const;  // 1 when this one comes first, -1 when last, or 0
  bool IsEqualTo(const TTextPosition& other) const { return CompareTo(other) == 0; }
  QString ToString() const;
  QString Describe() const;  // for people: "(line 3, character 5)", or without a character
};

// A piece of a text by its offsets; an end of -1 is not set. Start and end may stand in either order.
struct TTextRange {
  qsizetype StartOffset = -1;
  qsizetype EndOffset = -1;

  static TTextRange FromSpan(qsizetype start, qsizetype length) { return {start, start + length}; }
  static TTextRange Union(const TTextRange& left, const TTextRange& right);

  qsizetype GetFirstOffset() const { return std::min(StartOffset, EndOffset); }
  qsizetype GetLastOffset() const { return std::max(StartOffset, EndOffset); }
  qsizetype GetLength() const { return EndOffset == -1 ? 0 : EndOffset - StartOffset; }
  qsizetype GetAbsoluteLength() const { return std::abs(GetLength()); }
  bool IsZeroLength() const { return GetLength() == 0; }
  bool IsNormalised() const { return StartOffset <= EndOffset; }
  TTextRange GetNormalised() const { return {GetFirstOffset(), GetLastOffset()}; }

  bool Contains(qsizetype offset) const;  // the end included
  bool IntersectsWith(const TTextRange& other) const;
  bool BordersOn(qsizetype offset) const { return offset == StartOffset || offset == EndOffset; }
  bool BordersOn(const TTextRange& other) const;
  int CompareTo(const TTextRange& other) const;   // 1 when this one begins first, -1 when last, or 0
  bool IsEqualTo(const TTextRange& other) const;  // in either order
  QString ToString() const;
};

// A piece of a text by the places of its ends, which may stand in either order.
struct TTextPositionRange {
  TTextPosition Start;
  TTextPosition End;

  static TTextPositionRange Union(const TTextPositionRange& left, const TTextPositionRange& right);

  bool IsEmpty() const { return Start.IsEmpty() && End.IsEmpty(); }
  bool IsZeroLength() const { return Start.IsEqualTo(End); }
  qsizetype GetLines() const { return std::abs(End.Line - Start.Line); }
  qsizetype GetLength() const { return GetTextRange().GetAbsoluteLength(); }
  TTextPositionRange GetNormalised() const {
    return {TTextPosition::First(Start, End), TTextPosition::Last(Start, End)};
  }
  TTextRange GetTextRange() const { return {Start.Offset, End.Offset}; }
  bool Contains(qsizetype offset) const { return GetTextRange().Contains(offset); }
  QString ToString() const;
};

}  // namespace Tarvo
