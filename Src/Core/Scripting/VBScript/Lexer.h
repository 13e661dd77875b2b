#pragma once

#include <vector>

#include "Scripting/VBScript/SyntaxError.h"

namespace Tarvo::VBScript {

enum class TTokenKind : quint8 { Name, Literal, Symbol, EndOfLine, EndOfText };

struct TToken {
  TTokenKind Kind = TTokenKind::EndOfText;
  int Line = 0, Column = 0;
  qsizetype Begin = 0, End = 0;
  QStringView Text;        // of a name without its brackets
  TValue Value;            // of a literal
  bool IsEscaped = false;  // [name], which is never a word of the language

  // Whether it is this word or symbol of the language.
  bool Is(QStringView word) const;
};

// Cuts a text into tokens, which refer to it. The last one is the end of the text. Comments are left out, and
// so are line breaks behind "_".
std::vector<TToken> ReadTokens(const TSource& source, const QString& text);

// Goes through the tokens of a text, and raises what is wrong with them.
class TTokenReader {
 public:
  TTokenReader(const std::shared_ptr<const TSource>& source, const QString& text)
      : FSource(source), FTokens(ReadTokens(*source, text)) {}
  virtual ~TTokenReader() = default;

 protected:
  // One level deeper, until the end of the scope.
  struct TNesting {
    explicit TNesting(TTokenReader& reader) : Reader(reader), Before(reader.FNesting) { Reader.GoDeeper(); }
    ~TNesting() { Reader.FNesting = Before; }
    TTokenReader& Reader;
    const int Before;
  };
  void GoDeeper();
  int GetNesting() const { return FNesting; }

  const TToken& Next(size_t distance = 0) const { return At(FNext + distance); }
  const TToken& Last() const { return FTokens[FNext - 1]; }  // that has been taken
  const TToken& At(size_t index) const { return FTokens[std::min(index, FTokens.size() - 1)]; }
  size_t GetPosition() const { return FNext; }

  const TToken& Take() { return FTokens[FNext < FTokens.size() - 1 ? FNext++ : FNext]; }
  bool TakeIf(QStringView word);
  void Expect(QStringView word, TSyntaxError error);
  const TToken& TakeName();  // no reserved word

  static bool IsReserved(const TToken& token);
  static bool IsSeparator(const TToken& token);  // the end of a statement
  void SkipSeparators();
  void EndStatement();

  [[noreturn]] void Fail(TSyntaxError error) const { Fail(error, Next()); }
  [[noreturn]] void Fail(TSyntaxError error, const TToken& token) const;

  const std::shared_ptr<const TSource> FSource;

 private:
  const std::vector<TToken> FTokens;
  size_t FNext = 0;
  int FNesting = 0;
};

}  // namespace Tarvo::VBScript
