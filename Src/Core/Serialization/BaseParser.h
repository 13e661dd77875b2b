// What all parsers share: the way over the tokens, and errors that show where in the text they lie.
#pragma once

#include <optional>

#include "Serialization/ASTNode.h"
#include "Serialization/BaseLexer.h"
#include "Serialization/ParseError.h"

namespace Tarvo {

// What a parser makes of a text. Errors in the text are listed, not raised, and there may be a tree beside
// them.
template <class TNodeType, class TErrorType>
struct TParseResult {
  TTextRange Range;
  std::shared_ptr<TASTNodeBase<TNodeType>> AST;
  std::vector<TParseError<TErrorType>> Errors;
};

// A parser over the tokens of a lexer class, for one text after the other. A concrete one writes down its
// grammar in DoParse, which begins with AdvanceToNext, and the texts of its errors.
template <class TLexer, class TNodeType, class TErrorType>
class TBaseParser {
 public:
  using TResult = TParseResult<TNodeType, TErrorType>;

  virtual ~TBaseParser() = default;

  TResult Parse(TTextReader& reader);
  TResult Parse(const QString& text);

 protected:
  using TTokenKind = typename TLexer::TTokenKind;
  using TTokenTestProc = bool (*)(TTokenKind kind);

  virtual void DoParse(TResult& result) = 0;
  // "got" is what the text has in the place of the error.
  virtual QString GetErrorString(TErrorType type, const QString& got, const QString& extra) const = 0;

  TLexer& Lexer() { return *FLexer; }
  const TToken<TTokenKind>& CurrentToken() const { return FCurrentToken; }
  const TToken<TTokenKind>& PrevToken() const { return FPrevToken; }
  TTokenKind GetPrevTokenKind() const;  // the kind of the end token when there is none
  TToken<TTokenKind> LookAheadToken() { return FLexer->PeekNext(); }
  bool Expect(TTokenKind kind) const { return FCurrentToken.IsKind(kind); }
  bool IsAtStart() const { return FLexer->IsAtStart(); }
  bool IsAtEnd() const { return FLexer->IsAtEnd(); }  // of the text, which the end token follows

  const TToken<TTokenKind>& AdvanceToNext();
  bool AdvanceToNextIf(TTokenKind kind);      // if the current token is of the kind
  bool AdvanceToNextIf(TTokenTestProc test);  // if the one behind it passes the test
  bool AdvanceToNext(TTokenKind kind);        // until the one behind the current token is of the kind

  // Tokens to come back to; see TBaseLexer.
  void Push();
  void Pop();
  void Drop();

  // At the current token, or at a place and with a text of the caller's. An error that begins before the end
  // of the last one is only a consequence of that and is left out.
  void ReportError(TErrorType type, const QString& extra = {});
  void ReportError(TErrorType type, const TTextPosition& start, const TTextPosition& end, const QString& got,
                   const QString& extra = {});

 private:
  std::optional<TLexer> FLexer;  // of the last parse, as is the rest
  TResult* FResult = nullptr;
  TToken<TTokenKind> FCurrentToken;
  TToken<TTokenKind> FPrevToken;
  std::vector<TToken<TTokenKind>> FStack;
};

template <class TLexer, class TNodeType, class TErrorType>
auto TBaseParser<TLexer, TNodeType, TErrorType>::Parse(TTextReader& reader) -> TResult {
  TResult result;
  const qsizetype start = reader.GetOffset();
  FResult = &result;
  FLexer.emplace(reader);
  FCurrentToken = FPrevToken = {};
  FStack.clear();
  DoParse(result);
  result.Range = {start, reader.GetOffset()};
  return result;
}

template <class TLexer, class TNodeType, class TErrorType>
auto TBaseParser<TLexer, TNodeType, TErrorType>::Parse(const QString& text) -> TResult {
  TTextReader reader(text);
  return Parse(reader);
}

template <class TLexer, class TNodeType, class TErrorType>
auto TBaseParser<TLexer, TNodeType, TErrorType>::GetPrevTokenKind() const -> TTokenKind {
  return FPrevToken.GetTokenIndex() == 0 ? FLexer->GetEndTokenID() : FPrevToken.GetTokenKind();
}

template <class TLexer, class TNodeType, class TErrorType>
auto TBaseParser<TLexer, TNodeType, TErrorType>::AdvanceToNext() -> const TToken<TTokenKind>& {
  FPrevToken = FCurrentToken;
  return FCurrentToken = FLexer->Next();
}

template <class TLexer, class TNodeType, class TErrorType>
bool TBaseParser<TLexer, TNodeType, TErrorType>::AdvanceToNext(TTokenKind kind) {
  while (!IsAtEnd()) {
    if (LookAheadToken().IsKind(kind)) return true;
    FCurrentToken = FLexer->Next();
  }
  return false;
}

template <class TLexer, class TNodeType, class TErrorType>
bool TBaseParser<TLexer, TNodeType, TErrorType>::AdvanceToNextIf(TTokenKind kind) {
  if (!Expect(kind)) return false;
  AdvanceToNext();
  return true;
}

template <class TLexer, class TNodeType, class TErrorType>
bool TBaseParser<TLexer, TNodeType, TErrorType>::AdvanceToNextIf(TTokenTestProc test) {
  if (!test(LookAheadToken().GetTokenKind())) return false;
  AdvanceToNext();
  return true;
}

template <class TLexer, class TNodeType, class TErrorType>
void TBaseParser<TLexer, TNodeType, TErrorType>::Push() {
  FStack.push_back(FCurrentToken);
  FLexer->Push();
}

template <class TLexer, class TNodeType, class TErrorType>
void TBaseParser<TLexer, TNodeType, TErrorType>::Pop() {
  if (FStack.empty()) return;
  FCurrentToken = FStack.back();
  FStack.pop_back();
  FLexer->Pop();
}

template <class TLexer, class TNodeType, class TErrorType>
void TBaseParser<TLexer, TNodeType, TErrorType>::Drop() {
  if (FStack.empty()) return;
  FStack.pop_back();
  FLexer->Drop();
}

template <class TLexer, class TNodeType, class TErrorType>
void TBaseParser<TLexer, TNodeType, TErrorType>::ReportError(TErrorType type, const QString& extra) {
  ReportError(type, FCurrentToken.GetStartPosition(), FLexer->TextPosition(),
              ShortenToken(FCurrentToken.ToDisplayString()), extra);
}

template <class TLexer, class TNodeType, class TErrorType>
void TBaseParser<TLexer, TNodeType, TErrorType>::ReportError(TErrorType type, const TTextPosition& start,
                                                             const TTextPosition& end, const QString& got,
                                                             const QString& extra) {
  auto& errors = FResult->Errors;
  if (!errors.empty() && errors.back().TextPositionRange.End.Offset > start.Offset) return;
  errors.push_back({DescribeParseError(GetErrorString(type, got, extra), FLexer->GetContent(),
                                       FPrevToken.GetTextPositionRange().GetTextRange(),
                                       FCurrentToken.GetTextPositionRange().GetTextRange()),
                    {start, end},
                    type});
}

}  // namespace Tarvo
