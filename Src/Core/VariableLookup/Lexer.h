#pragma once

#include <QString>

#include "Serialization/TextPosition.h"

namespace Tarvo {

enum class TTokenKind {
  tkText,
  tkSingleQuote,
  tkDoubleQuote,
  tkPercent,
  tkDollar,
  tkOpenBracket,
  tkCloseBracket,
  tkOpenParenthesis,
  tkCloseParenthesis,
  tkDot,
  tkComma,
  tkExclamation,
  tkEscape,
  tkWhiteSpace,
  tkLineEnd,
  tkEOF
};

// Cuts a text that holds references into tokens. All characters without a meaning there are text.
class TVariableLookupLexer {
 public:
  // A place in the text: looking ahead is reading on from its end.
  struct TToken {
    TTokenKind Kind;
    qsizetype Begin, End;

    TTextRange GetTextRange() const { return {Begin + 1, End + 1}; }
  };

  static TToken Read(QStringView text, qsizetype begin);
  static QString ToDisplayString(QStringView text, const TToken& token);  // as error messages name it
};

}  // namespace Tarvo
