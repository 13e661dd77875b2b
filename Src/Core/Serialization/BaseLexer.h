// What all lexers share: tokens, their places, and the way back to an earlier one.
#pragma once

#include "Serialization/TextReader.h"

namespace Tarvo {

// A piece of the text that the lexer reads; it points into that text, so the text must outlive it. The index
// counts from 1; a token that was not made by a lexer has none.
template <class TTokenKind>
class TToken {
 public:
  TToken() = default;
  TToken(qsizetype index, const TTextPositionRange& range, TTokenKind kind, QStringView value,
         QStringView displayString)
      : FTokenIndex(index), FKind(kind), FRange(range), FValue(value), FDisplayString(displayString) {}

  qsizetype GetTokenIndex() const { return FTokenIndex; }
  TTokenKind GetTokenKind() const { return FKind; }
  bool IsKind(TTokenKind kind) const { return FKind == kind; }

  QStringView GetValue() const { return FValue; }
  // What error messages call it.
  QStringView ToDisplayString() const { return FDisplayString.isEmpty() ? FValue : FDisplayString; }

  const TTextPosition& GetStartPosition() const { return FRange.Start; }
  const TTextPosition& GetEndPosition() const { return FRange.End; }
  const TTextPositionRange& GetTextPositionRange() const { return FRange; }

 private:
  qsizetype FTokenIndex = 0;
  TTokenKind FKind{};
  TTextPositionRange FRange;
  QStringView FValue;
  QStringView FDisplayString;
};

// A lexer over the whole text of a reader. A concrete one has only Next to write: it reads the characters of
// one token and makes it with CreateToken. At the end of the text it gives end tokens, as often as it is
// asked.
template <class TKind>
class TBaseLexer {
 public:
  using TTokenKind = TKind;

  explicit TBaseLexer(TTextReader& reader) : FReader(reader) { Reset(); }
  virtual ~TBaseLexer() = default;

  virtual TToken<TKind> Next() = 0;
  virtual TKind GetEndTokenID() const = 0;
  TToken<TKind> PeekNext();

  bool IsAtStart() const { return FReader.IsAtStart(); }
  bool IsAtEnd() const { return FReader.IsAtEnd(); }
  const TTextPosition& TextPosition() const { return FReader.GetPosition(); }
  const QString& GetContent() const { return FReader.GetContent(); }

  // Tokens to come back to. Each Push is followed by one Pop, which goes back, or one Drop, which does not.
  void Push();
  void Pop();
  void Drop();
  void Reset();  // to the first token

 protected:
  TTextReader& Reader() { return FReader; }

  // The token of all that has been read since the last one. The display string is a literal.
  TToken<TKind> CreateToken(TKind kind, QStringView displayString = {});
  void IncTokenStart();  // leaves a character out of the next token

 private:
  struct TLexerState {
    qsizetype TokenIndex = 1;
    TTextPosition TokenStart{1, 1, 1};
  };

  TTextReader& FReader;
  TLexerState FState;
  std::vector<TLexerState> FStack;
};

template <class TKind>
TToken<TKind> TBaseLexer<TKind>::PeekNext() {
  Push();
  const TToken<TKind> token = Next();
  Pop();
  return token;
}

template <class TKind>
void TBaseLexer<TKind>::Push() {
  FStack.push_back(FState);
  FReader.Push();
}

template <class TKind>
void TBaseLexer<TKind>::Pop() {
  if (FStack.empty()) return;
  FState = FStack.back();
  FStack.pop_back();
  FReader.Pop();
}

template <class TKind>
void TBaseLexer<TKind>::Drop() {
  if (FStack.empty()) return;
  FStack.pop_back();
  FReader.Drop();
}

template <class TKind>
void TBaseLexer<TKind>::Reset() {
  FReader.SetOffset(1);
  FState = {};
}

template <class TKind>
TToken<TKind> TBaseLexer<TKind>::CreateToken(TKind kind, QStringView displayString) {
  const TTextPosition start = FState.TokenStart, end = FReader.GetPosition();
  FState.TokenStart = end;
  return {FState.TokenIndex++,
          {start, end},
          kind,
          FReader.SubString(start.Offset, end.Offset - start.Offset),
          displayString};
}

template <class TKind>
void TBaseLexer<TKind>::IncTokenStart() {
  ++FState.TokenStart.Offset;
  ++FState.TokenStart.Character;
}

}  // namespace Tarvo
