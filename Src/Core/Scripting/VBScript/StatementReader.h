#pragma once

#include "Scripting/VBScript/ExpressionReader.h"
#include "Scripting/VBScript/Statements.h"

namespace Tarvo::VBScript {

// Reads statements, but for those that declare something.
class TStatementReader : public TExpressionReader {
 public:
  using TExpressionReader::TExpressionReader;

 protected:
  TBlock ReadBlock();  // up to a word that only ends blocks
  void ExpectEnd(QStringView word, TSyntaxError error);
  [[noreturn]] void FailAtBlockEnd() const;

  // False when the next statement is none.
  virtual bool ReadDeclaration() = 0;

  int FForLoops = 0, FDoLoops = 0;  // around the statement

 private:
  bool IsAtBlockEnd() const;
  TBlock ReadLineBlock();
  TBlock ReadLoopBlock(int& loops);
  void Add(TBlock& block, const TToken& begin, std::unique_ptr<TStatement> statement);
  void ReadStatement(TBlock& block);

  std::unique_ptr<TStatement> ReadIf();
  std::unique_ptr<TStatement> ReadFor();
  std::unique_ptr<TStatement> ReadDo();
  std::unique_ptr<TStatement> ReadWhile();
  TDoLoop::TCondition ReadLoopCondition();
  std::unique_ptr<TStatement> ReadSelect();
  std::unique_ptr<TStatement> ReadWith();
  std::unique_ptr<TStatement> ReadExit();
  std::unique_ptr<TStatement> ReadOnError();
  std::unique_ptr<TStatement> ReadReDim(bool isPreserving);
  std::unique_ptr<TStatement> ReadSet();
  std::unique_ptr<TStatement> ReadCall();

  std::unique_ptr<TStatement> ReadAssignmentOrCall();
  size_t FindEndOfReference() const;
  bool IsWithMember(size_t dot) const;
  bool IsApart(size_t index) const;
  size_t FindClosingBracket(size_t open) const;
  static bool IsCallEnd(const TToken& token);
  bool IsAppending() const;
  std::unique_ptr<TStatement> ReadAppending();
};

}  // namespace Tarvo::VBScript
