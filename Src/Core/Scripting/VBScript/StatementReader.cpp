#include "Scripting/VBScript/StatementReader.h"

#include "Scripting/VBScript/Statements.h"

namespace Tarvo::VBScript {

using enum TSyntaxError;

// Up to a word that only ends blocks.
TBlock TStatementReader::ReadBlock() {
  const TNesting nesting(*this);
  TBlock block;
  SkipSeparators();
  while (!IsAtBlockEnd()) {
    ReadStatement(block);
    if (!IsSeparator(Last())) EndStatement();
    SkipSeparators();
  }
  return block;
}

bool TStatementReader::IsAtBlockEnd() const {
  static constexpr QStringView words[] = {u"End", u"Next", u"Loop", u"Wend", u"Else", u"ElseIf", u"Case"};
  return Next().Kind == TTokenKind::EndOfText ||
         std::ranges::any_of(words, [&](QStringView word) { return Next().Is(word); });
}

void TStatementReader::FailAtBlockEnd() const {
  if (Next().Is(u"Loop")) Fail(LoopWithoutDo);
  if (Next().Is(u"Next")) Fail(UnexpectedNext);
  Fail(ExpectedStatement);
}

// The statements behind Then or Else in the same line.
TBlock TStatementReader::ReadLineBlock() {
  const TNesting nesting(*this);
  TBlock block;
  for (;;) {
    while (TakeIf(u":")) continue;
    if (IsSeparator(Next()) || IsAtBlockEnd()) return block;
    ReadStatement(block);
    if (!IsSeparator(Next()) && !Next().Is(u"Else") && !Next().Is(u"End")) Fail(ExpectedEndOfStatement);
  }
}

void TStatementReader::Add(TBlock& block, const TToken& begin, std::unique_ptr<TStatement> statement) {
  statement->Line = FSource->FirstLine + begin.Line - 1;
  statement->Column = begin.Column;
  block.Add(std::move(statement));
}

void TStatementReader::ReadStatement(TBlock& block) {
  using TReader = std::unique_ptr<TStatement> (TStatementReader::*)();
  static constexpr std::pair<QStringView, TReader> readers[] = {
      {u"If", &TStatementReader::ReadIf},         {u"For", &TStatementReader::ReadFor},
      {u"Do", &TStatementReader::ReadDo},         {u"While", &TStatementReader::ReadWhile},
      {u"Select", &TStatementReader::ReadSelect}, {u"With", &TStatementReader::ReadWith},
      {u"Set", &TStatementReader::ReadSet},       {u"Call", &TStatementReader::ReadCall},
      {u"Exit", &TStatementReader::ReadExit},     {u"On", &TStatementReader::ReadOnError}};

  if (ReadDeclaration()) return;
  const TToken& begin = Next();
  if (begin.Is(u"ReDim")) {
    Take();
    const bool isPreserving = TakeIf(u"Preserve");
    do Add(block, begin, ReadReDim(isPreserving));
    while (TakeIf(u","));
    return;
  }
  if (begin.Is(u"Erase") && Next(1).Kind == TTokenKind::Name) {
    Take();
    do Add(block, begin, std::make_unique<TErase>(ReadReference()));
    while (TakeIf(u","));
    return;
  }
  for (const auto& [word, reader] : readers)
    if (begin.Is(word)) {
      Take();
      return Add(block, begin, (this->*reader)());
    }
  if (begin.Is(u"Stop") && IsCallEnd(Next(1))) {
    Take();
    return Add(block, begin, std::make_unique<TStop>());
  }
  Add(block, begin, ReadAssignmentOrCall());
}

// Where the reference at the beginning of a statement ends. Brackets that only begin an argument, as in
// "f (a) + b, c", do not belong to it.
size_t TStatementReader::FindEndOfReference() const {
  size_t i = GetPosition();
  for (;;) {
    if (At(i).Is(u".")) ++i;
    if (i == GetPosition() && At(i).Is(u"("))  // as in "Call (New Task).Run"
      i = FindClosingBracket(i);
    else if (At(i).Kind != TTokenKind::Name)
      return i;
    ++i;
    while (At(i).Is(u"(")) {
      const size_t behind = FindClosingBracket(i) + 1;
      const TToken& next = At(behind);
      if (!next.Is(u"=") && !next.Is(u".") && !next.Is(u"(")) return i;
      if (next.Is(u"(") && IsApart(i)) {  // as in "Echo (New Point)(3, 4)", but not in "a (1)(2) = 3"
        const TToken& end = At(FindClosingBracket(behind) + 1);
        if (!end.Is(u"=") && !end.Is(u".")) return i;
      }
      i = behind;
    }
    if (!At(i).Is(u".") || IsWithMember(i)) return i;
  }
}

// Whether the dot begins an argument, as in "f .Name", rather than going on with what stands before it.
bool TStatementReader::IsWithMember(size_t dot) const { return FWithCount > 0 && IsApart(dot); }

// Whether blanks stand before the token.
bool TStatementReader::IsApart(size_t index) const { return At(index - 1).End < At(index).Begin; }

size_t TStatementReader::FindClosingBracket(size_t open) const {
  int depth = 0;
  size_t i = open;
  for (;; ++i) {
    if (At(i).Is(u"(")) ++depth;
    if (At(i).Is(u")") && --depth == 0) return i;
    if (At(i).Kind == TTokenKind::EndOfLine || At(i).Kind == TTokenKind::EndOfText)
      Fail(ExpectedCloseBracket, At(i));
  }
}

std::unique_ptr<TStatement> TStatementReader::ReadAssignmentOrCall() {
  const bool isReference =
      Next().Is(u".") || Next().Is(u"Me") || (Next().Kind == TTokenKind::Name && !IsReserved(Next()));
  if (!isReference) Fail(ExpectedStatement);
  if (IsAppending()) return ReadAppending();
  TReferencePointer target = ReadReference(FindEndOfReference());
  if (TakeIf(u"=")) return std::make_unique<TAssignment>(std::move(target), ReadExpression(), false);

  TArguments arguments;
  if (Next().Is(u"(") && IsCallEnd(At(FindClosingBracket(GetPosition()) + 1))) {
    const TToken& bracket = Next();
    arguments = ReadBracketed();
    if (arguments.size() > 1) Fail(CannotUseBracketsForSub, bracket);
    for (TExpressionPointer& only : arguments) only = std::make_unique<TCopy>(std::move(only));
  } else if (!IsCallEnd(Next())) {
    arguments = ReadArguments();
  }
  return std::make_unique<TCallStatement>(std::move(target), std::move(arguments));
}

// Whether the statement begins with "text = text &".
bool TStatementReader::IsAppending() const {
  return Next().Kind == TTokenKind::Name && Next(1).Is(u"=") && Next(2).Kind == TTokenKind::Name &&
         Next(3).Is(u"&") && SameLetters(Next().Text, Next(2).Text);
}

std::unique_ptr<TStatement> TStatementReader::ReadAppending() {
  auto variable = MakeName(Take().Text, FIsExplicit);
  Take();
  TExpressionPointer value = ReadExpression();
  if (!dynamic_cast<TJoin*>(value.get()))  // "text = text & a < b"
    return std::make_unique<TAssignment>(std::move(variable), std::move(value), false);
  return std::make_unique<TAppending>(std::move(variable),
                                      std::unique_ptr<TJoin>(static_cast<TJoin*>(value.release())));
}

bool TStatementReader::IsCallEnd(const TToken& token) {
  return IsSeparator(token) || token.Is(u"Else") || token.Is(u"End");
}

std::unique_ptr<TStatement> TStatementReader::ReadCall() {
  TReferencePointer target = ReadReference(FindEndOfReference());
  TArguments arguments;
  if (Next().Is(u"(")) arguments = ReadBracketed();
  return std::make_unique<TCallStatement>(std::move(target), std::move(arguments));
}

std::unique_ptr<TStatement> TStatementReader::ReadSet() {
  TReferencePointer target = ReadReference();
  Expect(u"=", ExpectedEqual);
  return std::make_unique<TAssignment>(std::move(target), ReadExpression(), true);
}

std::unique_ptr<TStatement> TStatementReader::ReadIf() {
  std::vector<TIf::TBranch> branches;
  TExpressionPointer condition = ReadExpression();
  Expect(u"Then", ExpectedThen);
  if (Next().Kind != TTokenKind::EndOfLine) {
    branches.push_back({std::move(condition), ReadLineBlock()});
    if (TakeIf(u"Else")) branches.push_back({nullptr, ReadLineBlock()});
    if (TakeIf(u"End")) Expect(u"If", ExpectedIf);
    return std::make_unique<TIf>(std::move(branches));
  }
  branches.push_back({std::move(condition), ReadBlock()});
  while (TakeIf(u"ElseIf")) {
    condition = ReadExpression();
    Expect(u"Then", ExpectedThen);
    branches.push_back({std::move(condition), ReadBlock()});
  }
  if (TakeIf(u"Else")) branches.push_back({nullptr, ReadBlock()});
  ExpectEnd(u"If", ExpectedIf);
  return std::make_unique<TIf>(std::move(branches));
}

void TStatementReader::ExpectEnd(QStringView word, TSyntaxError error) {
  Expect(u"End", ExpectedEnd);
  Expect(word, error);
}

// The statements of a loop, in which it can be left.
TBlock TStatementReader::ReadLoopBlock(int& loops) {
  EndStatement();
  ++loops;
  TBlock block = ReadBlock();
  --loops;
  return block;
}

std::unique_ptr<TStatement> TStatementReader::ReadFor() {
  if (TakeIf(u"Each")) {
    TReferencePointer variable = MakeName(TakeName().Text, FIsExplicit);
    Expect(u"In", ExpectedIn);
    TExpressionPointer collection = ReadExpression();
    TBlock body = ReadLoopBlock(FForLoops);
    Expect(u"Next", ExpectedNext);
    return std::make_unique<TForEach>(std::move(variable), std::move(collection), std::move(body));
  }
  auto variable = MakeName(TakeName().Text, FIsExplicit);
  if (Next().Is(u".") || Next().Is(u"(")) Fail(InvalidForVariable);
  Expect(u"=", ExpectedEqual);
  TExpressionPointer first = ReadExpression();
  Expect(u"To", ExpectedTo);
  TExpressionPointer last = ReadExpression(), step;
  if (TakeIf(u"Step")) step = ReadExpression();
  TBlock body = ReadLoopBlock(FForLoops);
  Expect(u"Next", ExpectedNext);
  return std::make_unique<TForLoop>(std::move(variable), std::move(first), std::move(last), std::move(step),
                                    std::move(body));
}

TDoLoop::TCondition TStatementReader::ReadLoopCondition() {
  if (TakeIf(u"While")) return {ReadExpression(), false};
  if (TakeIf(u"Until")) return {ReadExpression(), true};
  if (!IsSeparator(Next())) Fail(ExpectedWhileOrUntil);
  return {};
}

std::unique_ptr<TStatement> TStatementReader::ReadDo() {
  TDoLoop::TCondition before = ReadLoopCondition();
  TBlock body = ReadLoopBlock(FDoLoops);
  Expect(u"Loop", ExpectedLoop);
  TDoLoop::TCondition behind;
  if (!before.Value) behind = ReadLoopCondition();
  return std::make_unique<TDoLoop>(std::move(before), std::move(body), std::move(behind));
}

std::unique_ptr<TStatement> TStatementReader::ReadWhile() {
  TDoLoop::TCondition condition{ReadExpression(), false};
  EndStatement();
  TBlock body = ReadBlock();
  Expect(u"Wend", ExpectedWend);
  return std::make_unique<TDoLoop>(std::move(condition), std::move(body), TDoLoop::TCondition());
}

std::unique_ptr<TStatement> TStatementReader::ReadSelect() {
  Expect(u"Case", ExpectedCase);
  TExpressionPointer value = ReadExpression();
  EndStatement();
  std::vector<TSelect::TCase> cases;
  while (TakeIf(u"Case")) {
    TArguments values;
    if (!TakeIf(u"Else")) {
      do values.push_back(ReadExpression());
      while (TakeIf(u","));
    }
    cases.push_back({std::move(values), ReadBlock()});
  }
  ExpectEnd(u"Select", ExpectedSelect);
  return std::make_unique<TSelect>(std::move(value), std::move(cases));
}

std::unique_ptr<TStatement> TStatementReader::ReadWith() {
  TExpressionPointer object = ReadExpression();
  EndStatement();
  ++FWithCount;
  TBlock body = ReadBlock();
  --FWithCount;
  ExpectEnd(u"With", ExpectedWith);
  return std::make_unique<TWith>(std::move(object), std::move(body));
}

std::unique_ptr<TStatement> TStatementReader::ReadExit() {
  const TToken& what = Take();
  if (what.Is(u"For") && FForLoops > 0) return std::make_unique<TExit>(TFlow::ExitFor);
  if (what.Is(u"Do") && FDoLoops > 0) return std::make_unique<TExit>(TFlow::ExitDo);
  if (FScope && what.Is(FScope->Kind)) return std::make_unique<TExit>(TFlow::ExitProcedure);
  Fail(InvalidExit, what);
}

std::unique_ptr<TStatement> TStatementReader::ReadOnError() {
  if (!TakeIf(u"Error")) Fail(SyntaxError);
  if (TakeIf(u"Resume")) {
    Expect(u"Next", ExpectedNext);
    return std::make_unique<TOnError>(true);
  }
  if (!TakeIf(u"GoTo") || Next().Kind != TTokenKind::Literal || Take().Value.ToText() != u"0")
    Fail(SyntaxError);
  return std::make_unique<TOnError>(false);
}

std::unique_ptr<TStatement> TStatementReader::ReadReDim(bool isPreserving) {
  TReferencePointer variable = MakeName(TakeName().Text, false);
  TArguments bounds = ReadBracketed();
  const auto isLeftOut = [](const TExpressionPointer& bound) { return !bound; };
  if (bounds.empty() || std::ranges::any_of(bounds, isLeftOut)) Fail(ExpectedExpression);
  return std::make_unique<TReDim>(std::move(variable), std::move(bounds), isPreserving);
}

}  // namespace Tarvo::VBScript
