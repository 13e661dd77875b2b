#include "VariableLookup/Lexer.h"

#include <array>

#include "Utils/Text.h"

namespace Tarvo {

namespace {

using enum TTokenKind;

// The kind of token that a character begins. All but text and the exclamation mark also end a text.
constexpr auto Kinds = [] {
  std::array<TTokenKind, 128> kinds;
  kinds.fill(tkText);
  kinds[0] = tkEOF;
  kinds['\t'] = kinds[' '] = tkWhiteSpace;
  kinds['\r'] = kinds['\n'] = tkLineEnd;
  kinds['\''] = tkSingleQuote;
  kinds['"'] = tkDoubleQuote;
  kinds['%'] = tkPercent;
  kinds['$'] = tkDollar;
  kinds['['] = tkOpenBracket;
  kinds[']'] = tkCloseBracket;
  kinds['('] = tkOpenParenthesis;
  kinds[')'] = tkCloseParenthesis;
  kinds['.'] = tkDot;
  kinds[','] = tkComma;
  kinds['!'] = tkExclamation;
  kinds['\\'] = tkEscape;
  return kinds;
}();

TTokenKind KindOf(QChar c) { return c.unicode() < Kinds.size() ? Kinds[c.unicode()] : tkText; }

}  // namespace

TVariableLookupLexer::TToken TVariableLookupLexer::Read(QStringView text, qsizetype begin) {
  if (begin >= text.size()) return {tkEOF, text.size(), text.size()};
  const TTokenKind kind = KindOf(text[begin]);
  qsizetype end = begin + 1;
  if (kind == tkText) {
    while (end < text.size() && (KindOf(text[end]) == tkText || KindOf(text[end]) == tkExclamation)) ++end;
  } else if (kind == tkWhiteSpace) {
    while (end < text.size() && KindOf(text[end]) == tkWhiteSpace) ++end;
  } else if (text[begin] == u'\r' && end < text.size() && text[end] == u'\n') {
    ++end;
  }
  return {kind, begin, end};
}

QString TVariableLookupLexer::ToDisplayString(QStringView text, const TToken& token) {
  switch (token.Kind) {
    case tkEOF:
      return u"EOF"_s;
    case tkLineEnd:
      return u"CRLF"_s;
    case tkWhiteSpace:
      return u" "_s;
    default:
      return text.sliced(token.Begin, token.End - token.Begin).toString();
  }
}

}  // namespace Tarvo
