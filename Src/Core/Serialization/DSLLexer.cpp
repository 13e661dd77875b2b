#include "Serialization/DSLLexer.h"

#include "Utils/Text.h"

namespace Tarvo {

namespace {

using enum TDSLTokenKind;

struct TKeyword {
  QStringView Word;
  TDSLTokenKind Kind;
};
constexpr TKeyword Keywords[] = {{u"project", tkProject},
                                 {u"begin", tkBegin},
                                 {u"beginscript", tkBeginScript},
                                 {u"end", tkEnd},
                                 {u"endscript", tkEndScript}};

bool IsBlank(QChar c) { return c == u' ' || c == u'\t'; }
bool EndsLine(QChar c) { return c.isNull() || c == u'\r' || c == u'\n'; }

}  // namespace

bool EndsText(QChar c) { return EndsLine(c) || IsBlank(c); }

TDSLTokenKind GetKeyword(QStringView word, bool allowProject) {
  for (const TKeyword& keyword : Keywords)
    if (word.size() == keyword.Word.size() && SameAscii(word, keyword.Word))
      return keyword.Kind == tkProject && !allowProject ? tkText : keyword.Kind;
  return tkText;
}

TToken<TDSLTokenKind> TDSLLexer::Next() {
  const TToken<TDSLTokenKind> token = ReadToken();
  if (token.IsKind(tkBeginScript)) FReadingScript = true;
  if (token.IsKind(tkEndScript)) FReadingScript = false;
  if (!token.IsKind(tkWhiteSpace) && !token.IsKind(tkLineEnd)) FLastKind = token.GetTokenKind();
  return token;
}

TToken<TDSLTokenKind> TDSLLexer::ReadToken() {
  if (Reader().Peek().isNull()) return CreateToken(tkEOF);
  switch (Reader().Read().unicode()) {
    case u' ':
    case u'\t':
      return ReadWhiteSpace();
    case u'\r':
    case u'\n':
      return ReadLineEnd();
    case u'=':
      return CreateToken(tkEquals, u"=");
    case u'>':
      return CreateToken(tkGreaterThan, u">");
    case u'+':
      return CreateToken(tkPlus, u"+");
    case u'"':
      return FReadingScript ? ReadText() : ReadQuotedText();
    default:
      return ReadText();
  }
}

TToken<TDSLTokenKind> TDSLLexer::ReadWhiteSpace() {
  while (IsBlank(Reader().Peek())) Reader().Read();
  return CreateToken(tkWhiteSpace, u"White Space");
}

TToken<TDSLTokenKind> TDSLLexer::ReadLineEnd() {
  if (Reader().PeekReverse(0) == u'\r' && Reader().Peek() == u'\n') Reader().Read();
  return CreateToken(tkLineEnd, u"CRLF");
}

// A project begins with the word "project", which means nothing special anywhere else.
TToken<TDSLTokenKind> TDSLLexer::ReadText() {
  const qsizetype start = Reader().GetOffset() - 1;
  while (!EndsText(Reader().Peek())) Reader().Read();
  const qsizetype end = Reader().GetOffset();
  const TDSLTokenKind kind = GetKeyword(Reader().SubString(start, end - start), start == 1);
  const bool isOfScript = kind == tkBeginScript && FReadingScript && FLastKind != tkGreaterThan;
  return CreateToken(isOfScript ? tkText : kind);
}

TToken<TDSLTokenKind> TDSLLexer::ReadQuotedText() {
  bool isEscaped = false;
  for (QChar c = Reader().Peek(); c != u'"' || isEscaped; c = Reader().Peek()) {
    if (EndsLine(c)) return CreateToken(tkOpenText);
    isEscaped = c == u'\\' && !isEscaped;
    Reader().Read();
  }
  IncTokenStart();
  const TToken<TDSLTokenKind> token = CreateToken(tkQuotedText);
  Reader().Read();
  IncTokenStart();
  return token;
}

}  // namespace Tarvo
