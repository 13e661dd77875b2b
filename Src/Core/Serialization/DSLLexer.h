// The words of the text format of projects.
#pragma once

#include "Serialization/BaseLexer.h"
#include "Utils/Enums.h"

namespace Tarvo {

enum class TDSLTokenKind {
  tkProject,
  tkEquals,
  tkText,
  tkQuotedText,
  tkOpenText,  // quoted, but without a closing quotation mark on its line
  tkBegin,
  tkBeginScript,
  tkEnd,
  tkEndScript,
  tkWhiteSpace,
  tkLineEnd,
  tkGreaterThan,
  tkPlus,
  tkEOF
};
using TDSLTokenKinds = TSet<TDSLTokenKind>;

// The kind of a word in any letter case; tkText when it is no keyword.
TDSLTokenKind GetKeyword(QStringView word, bool allowProject);

bool EndsText(QChar c);  // one without quotation marks

// Cuts a project into runs of other characters than blanks, quoted texts without their quotation marks,
// blanks, line ends, and the signs = > + where a run begins with them. What a backslash means is left to the
// parser. Within a script, quotation marks have no meaning. A "beginscript" in it is text, too, unless it
// follows a > sign: then the "endscript" of the script before is missing. A NUL ends the text.
class TDSLLexer final : public TBaseLexer<TDSLTokenKind> {
 public:
  using TBaseLexer::TBaseLexer;

  TToken<TDSLTokenKind> Next() override;
  TDSLTokenKind GetEndTokenID() const override { return TDSLTokenKind::tkEOF; }

 private:
  TToken<TDSLTokenKind> ReadToken();
  TToken<TDSLTokenKind> ReadWhiteSpace();
  TToken<TDSLTokenKind> ReadLineEnd();
  TToken<TDSLTokenKind> ReadText();
  TToken<TDSLTokenKind> ReadQuotedText();

  bool FReadingScript = false;
  TDSLTokenKind FLastKind = TDSLTokenKind::tkEOF;  // without blanks and line ends
};

}  // namespace Tarvo
