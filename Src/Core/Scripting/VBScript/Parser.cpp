#include "Scripting/VBScript/Parser.h"

#include "Scripting/VBScript/Classes.h"
#include "Scripting/VBScript/Lexer.h"
#include "Scripting/VBScript/Statements.h"

namespace Tarvo::VBScript {

namespace {

using enum TSyntaxError;

// So deep may brackets, operators and blocks stand in each other: whoever runs the tree has to go down there.
constexpr int DeepestNesting = 1000;

// Words that are no names, unless they stand in square brackets or behind a dot.
constexpr QStringView ReservedWords[] = {
    u"And",      u"ByRef",  u"ByVal",  u"Call",   u"Case",    u"Class", u"Const", u"Dim",    u"Do",
    u"Each",     u"Else",   u"ElseIf", u"Empty",  u"End",     u"Eqv",   u"Exit",  u"False",  u"For",
    u"Function", u"GoTo",   u"If",     u"Imp",    u"In",      u"Is",    u"Let",   u"Loop",   u"Me",
    u"Mod",      u"New",    u"Next",   u"Not",    u"Nothing", u"Null",  u"On",    u"Option", u"Or",
    u"Private",  u"Public", u"ReDim",  u"Resume", u"Select",  u"Set",   u"Sub",   u"Then",   u"To",
    u"True",     u"Until",  u"Wend",   u"While",  u"With",    u"Xor"};

bool IsReserved(const TToken& token) {
  static const TNameMap<bool> words = [] {
    TNameMap<bool> result;
    for (const QStringView word : ReservedWords) result.emplace(word.toString(), true);
    return result;
  }();
  return !token.IsEscaped && words.contains(token.Text);
}

// How tightly operators bind.
enum TPrecedence {
  ImpLevel,
  EqvLevel,
  XorLevel,
  OrLevel,
  AndLevel,
  NotLevel,
  CompareLevel,
  JoinLevel,
  AddLevel,
  ModLevel,
  WholeLevel,
  MultiplyLevel,
  SignLevel,
  PowerLevel
};

struct TOperator {
  QStringView Symbol;
  TPrecedence Level;
  TBinary::TOperation Operation = nullptr;  // none for "&", and for a comparison, which has orders
  TOrder Order = TOrder::Equal, OtherOrder = TOrder::Equal;
};

constexpr TOperator Operators[] = {
    {u"Imp", ImpLevel, Imp},
    {u"Eqv", EqvLevel, Eqv},
    {u"Xor", XorLevel, Xor},
    {u"Or", OrLevel, Or},
    {u"And", AndLevel, And},
    {u"Is", CompareLevel, Is},
    {u"=", CompareLevel},
    {u"<>", CompareLevel, nullptr, TOrder::Less, TOrder::Greater},
    {u"><", CompareLevel, nullptr, TOrder::Less, TOrder::Greater},
    {u"<", CompareLevel, nullptr, TOrder::Less, TOrder::Less},
    {u">", CompareLevel, nullptr, TOrder::Greater, TOrder::Greater},
    {u"<=", CompareLevel, nullptr, TOrder::Less, TOrder::Equal},
    {u"=<", CompareLevel, nullptr, TOrder::Less, TOrder::Equal},
    {u">=", CompareLevel, nullptr, TOrder::Greater, TOrder::Equal},
    {u"=>", CompareLevel, nullptr, TOrder::Greater, TOrder::Equal},
    {u"&", JoinLevel},
    {u"+", AddLevel, Add},
    {u"-", AddLevel, Subtract},
    {u"Mod", ModLevel, Modulo},
    {u"\\", WholeLevel, DivideWhole},
    {u"*", MultiplyLevel, Multiply},
    {u"/", MultiplyLevel, Divide},
    {u"^", PowerLevel, Power},
};

const TOperator* FindOperator(const TToken& token) {
  if (token.Kind != TTokenKind::Name && token.Kind != TTokenKind::Symbol) return nullptr;
  const auto* const found =
      std::ranges::find_if(Operators, [&](const TOperator& entry) { return token.Is(entry.Symbol); });
  return found == std::end(Operators) ? nullptr : found;
}

// Words that stand for a value.
const TValue* FindWordValue(const TToken& token) {
  static const std::pair<QStringView, TValue> values[] = {{u"True", TValue(true)},
                                                          {u"False", TValue(false)},
                                                          {u"Empty", TValue()},
                                                          {u"Null", TValue::Null()},
                                                          {u"Nothing", TValue::Nothing()}};
  for (const auto& [word, value] : values)
    if (token.Is(word)) return &value;
  return nullptr;
}

// A procedure that is being read, and the names in it, whose meaning is known at the end.
struct TScope {
  TProcedure* Procedure = nullptr;
  QStringView Kind;  // Sub, Function or Property
  std::vector<std::pair<QString, TName*>> Names;
};

class TParser {
 public:
  TParser(TMachine& machine, const std::shared_ptr<const TSource>& source, const QString& text,
          const TSurroundings& surroundings)
      : FMachine(machine),
        FSource(source),
        FTokens(ReadTokens(*source, text)),
        FSurroundings(surroundings),
        FIsExplicit(machine.GetOptionExplicit() && !surroundings.Procedure),
        FWithCount(surroundings.WithCount) {
    FProgram->Main.Source = source;
  }

  std::shared_ptr<TProgram> ReadProgram() {
    SkipSeparators();
    if (Next().Is(u"Option")) {
      Take();
      if (!TakeIf(u"Explicit")) Fail(SyntaxError);
      FIsExplicit = true;
      EndStatement();
    }
    FProgram->Main.Body = ReadBlock();
    if (Next().Kind != TTokenKind::EndOfText) FailAtBlockEnd();
    FProgram->Main.Body.Prepend(std::move(FDynamicDeclarations));
    return FProgram;
  }

  std::shared_ptr<TProgram> ReadExpressionOnly() {
    SkipSeparators();
    FProgram->Expression = ReadExpression();
    SkipSeparators();
    if (Next().Kind != TTokenKind::EndOfText) Fail(ExpectedEndOfStatement);
    return FProgram;
  }

 private:
  // One level deeper, until the end of the scope.
  struct TNesting {
    explicit TNesting(TParser& parser) : Parser(parser), Before(parser.FNesting) { Parser.GoDeeper(); }
    ~TNesting() { Parser.FNesting = Before; }
    TParser& Parser;
    const int Before;
  };
  void GoDeeper() {
    if (++FNesting > DeepestNesting) Fail(OutOfMemory);
  }

  // Tokens.

  const TToken& Next() const { return FTokens[FNext]; }
  const TToken& Take() { return FTokens[FNext < FTokens.size() - 1 ? FNext++ : FNext]; }
  bool TakeIf(QStringView word) {
    if (!Next().Is(word)) return false;
    Take();
    return true;
  }
  void Expect(QStringView word, TSyntaxError error) {
    if (!TakeIf(word)) Fail(error);
  }
  [[noreturn]] void Fail(TSyntaxError error) const { FailAt(error, Next()); }
  [[noreturn]] void FailAt(TSyntaxError error, const TToken& token) const {
    FailSyntax(error, *FSource, token.Line, token.Column);
  }

  static bool IsSeparator(const TToken& token) {
    return token.Kind == TTokenKind::EndOfLine || token.Kind == TTokenKind::EndOfText || token.Is(u":");
  }
  void SkipSeparators() {
    while (IsSeparator(Next()) && Next().Kind != TTokenKind::EndOfText) Take();
  }
  void EndStatement() {
    if (!IsSeparator(Next())) Fail(ExpectedEndOfStatement);
    SkipSeparators();
  }

  const TToken& TakeName() {
    if (Next().Kind != TTokenKind::Name || IsReserved(Next())) Fail(ExpectedIdentifier);
    return Take();
  }

  // Names.

  std::unique_ptr<TName> MakeName(QStringView text, bool mustBeDeclared) {
    auto name = std::make_unique<TName>(text.toString(), FMachine.GetGlobal(text), mustBeDeclared);
    if (FScope) {
      FScope->Names.emplace_back(text.toString(), name.get());
    } else if (FSurroundings.Procedure) {
      const TSymbol* const symbol = FindName(FSurroundings.Procedure->Symbols, text);
      name->Bind(symbol ? *symbol : FindInClass(FSurroundings.Procedure->Class, text, TBinding::Dynamic));
    }
    return name;
  }

  static TSymbol FindInClass(const TClassDefinition* definition, QStringView name, TBinding otherwise) {
    const TClassMember* const member = definition ? FindName(definition->Members, name) : nullptr;
    if (!member) return {otherwise};
    return member->Field >= 0 ? TSymbol{TBinding::Field, member->Field}
                              : TSymbol{TBinding::Member, -1, member};
  }

  // Says what the names of a complete procedure mean.
  static void Bind(const TScope& scope, const TClassDefinition* definition) {
    TProcedure& procedure = *scope.Procedure;
    procedure.Class = definition;
    procedure.SlotCount = procedure.DeclaredCount;
    for (const auto& [text, name] : scope.Names) {
      const auto [entry, isNew] = procedure.Symbols.try_emplace(text);
      if (isNew) {
        entry->second = FindInClass(definition, text, TBinding::Undeclared);
        if (entry->second.Binding == TBinding::Undeclared) entry->second.Slot = procedure.SlotCount++;
      }
      name->Bind(entry->second);
    }
  }

  void DeclareInProcedure(const TToken& name, TBinding binding) {
    TProcedure& procedure = *FScope->Procedure;
    const TSymbol symbol{binding, procedure.DeclaredCount};
    if (!procedure.Symbols.emplace(name.Text.toString(), symbol).second) FailAt(NameRedefined, name);
    ++procedure.DeclaredCount;
  }

  // A variable, with the array that it may begin with, or a constant.
  void Declare(const TToken& name, const TValue& value, bool isConstant) {
    if (FScope) {
      DeclareInProcedure(name, isConstant ? TBinding::Constant : TBinding::Local);
      if (value.GetKind() != TKind::Empty)
        FScope->Procedure->InitialValues.push_back({FScope->Procedure->DeclaredCount - 1, value});
    } else if (FSurroundings.Procedure) {
      FDynamicDeclarations.push_back(
          std::make_unique<TDeclaration>(MakeName(name.Text, false), value, nullptr));
    } else {
      if (!FDeclared.emplace(name.Text.toString(), true).second) FailAt(NameRedefined, name);
      FProgram->Declarations.push_back({&FMachine.GetGlobal(name.Text), value, isConstant});
    }
  }

  // Expressions.

  TExpressionPointer ReadExpression(int level = ImpLevel) {
    const TNesting nesting(*this);
    TExpressionPointer left = ReadOperand();
    for (const TOperator* next = FindOperator(Next()); next && next->Level >= level;
         next = FindOperator(Next())) {
      GoDeeper();
      if (next->Level == JoinLevel) {
        left = ReadJoin(std::move(left));
        continue;
      }
      Take();
      TExpressionPointer right = ReadExpression(next->Level + 1);
      if (next->Operation)
        left = std::make_unique<TBinary>(next->Operation, std::move(left), std::move(right));
      else
        left =
            std::make_unique<TComparison>(next->Order, next->OtherOrder, std::move(left), std::move(right));
    }
    return left;
  }

  // Texts are often put together from very many pieces.
  TExpressionPointer ReadJoin(TExpressionPointer first) {
    TArguments pieces;
    pieces.push_back(std::move(first));
    while (TakeIf(u"&")) pieces.push_back(ReadExpression(JoinLevel + 1));
    return std::make_unique<TJoin>(std::move(pieces));
  }

  TExpressionPointer ReadOperand() {
    if (TakeIf(u"Not")) return std::make_unique<TUnary>(Not, ReadExpression(NotLevel));
    if (TakeIf(u"-")) return std::make_unique<TUnary>(Negate, ReadExpression(PowerLevel));
    if (TakeIf(u"+")) return ReadExpression(PowerLevel);
    if (Next().Kind == TTokenKind::Literal) return std::make_unique<TLiteral>(Take().Value);
    if (const TValue* const value = FindWordValue(Next())) {
      Take();
      return std::make_unique<TLiteral>(*value);
    }
    if (TakeIf(u"New")) return std::make_unique<TNewObject>(FMachine.GetGlobal(TakeName().Text));
    if (TakeIf(u"(")) {
      TExpressionPointer value = std::make_unique<TCopy>(ReadExpression());
      Expect(u")", ExpectedCloseBracket);
      if (Next().Is(u".")) return ReadTail(ReadMember(std::move(value)));
      return value;
    }
    if (Next().Is(u"Me") && !FTokens[FNext + 1].Is(u".")) {
      CheckMe();
      Take();
      return std::make_unique<TMe>();
    }
    return ReadReference();
  }

  void CheckMe() const {
    const bool isInClass = FClass || (FSurroundings.Procedure && FSurroundings.Procedure->Class);
    if (!isInClass) Fail(InvalidUseOfMe);
  }

  TReferencePointer ReadMember(TExpressionPointer object) {
    Expect(u".", SyntaxError);
    if (Next().Kind != TTokenKind::Name) Fail(ExpectedIdentifier);
    return std::make_unique<TMember>(std::move(object), Take().Text.toString());
  }

  // A name with all that follows it, up to a token.
  TReferencePointer ReadReference(size_t end = SIZE_MAX) {
    if (Next().Is(u".")) {
      if (FWithCount == 0) Fail(SyntaxError);
      return ReadTail(ReadMember(std::make_unique<TWithObject>(FWithCount - 1)), end);
    }
    if (Next().Is(u"Me")) {
      CheckMe();
      Take();
      return ReadTail(ReadMember(std::make_unique<TMe>()), end);
    }
    if (Next().Kind != TTokenKind::Name || IsReserved(Next())) Fail(ExpectedExpression);
    return ReadTail(MakeName(Take().Text, FIsExplicit), end);
  }

  TReferencePointer ReadTail(TReferencePointer reference, size_t end = SIZE_MAX) {
    const TNesting nesting(*this);
    while (FNext < end) {
      if (Next().Is(u"("))
        reference = std::make_unique<TCall>(std::move(reference), ReadBracketed());
      else if (Next().Is(u"."))
        reference = ReadMember(std::move(reference));
      else
        break;
      GoDeeper();
    }
    return reference;
  }

  TArguments ReadBracketed() {
    Expect(u"(", ExpectedOpenBracket);
    TArguments arguments;
    if (!Next().Is(u")")) arguments = ReadArguments();
    Expect(u")", ExpectedCloseBracket);
    return arguments;
  }

  TArguments ReadArguments() {
    TArguments arguments;
    do {
      const bool isLeftOut = Next().Is(u",") || Next().Is(u")") || IsSeparator(Next());
      arguments.push_back(isLeftOut ? nullptr : ReadExpression());
    } while (TakeIf(u","));
    return arguments;
  }

  // A value that is written out, as constants have it.
  TValue ReadLiteral() {
    if (TakeIf(u"-")) return Negate(ReadLiteral());
    if (TakeIf(u"+")) return ReadLiteral();
    if (Next().Kind == TTokenKind::Literal) return Take().Value;
    const TValue* const value = FindWordValue(Next());
    if (!value) Fail(ExpectedLiteral);
    Take();
    return *value;
  }

  // Statements.

  // Up to a word that only ends blocks.
  TBlock ReadBlock() {
    const TNesting nesting(*this);
    TBlock block;
    SkipSeparators();
    while (!IsAtBlockEnd()) {
      ReadStatement(block);
      if (!IsSeparator(FTokens[FNext - 1])) EndStatement();
      SkipSeparators();
    }
    return block;
  }

  bool IsAtBlockEnd() const {
    static constexpr QStringView words[] = {u"End", u"Next", u"Loop", u"Wend", u"Else", u"ElseIf", u"Case"};
    return Next().Kind == TTokenKind::EndOfText ||
           std::ranges::any_of(words, [&](QStringView word) { return Next().Is(word); });
  }

  [[noreturn]] void FailAtBlockEnd() const {
    if (Next().Is(u"Loop")) Fail(LoopWithoutDo);
    if (Next().Is(u"Next")) Fail(UnexpectedNext);
    Fail(ExpectedStatement);
  }

  // The statements behind Then or Else in the same line.
  TBlock ReadLineBlock() {
    const TNesting nesting(*this);
    TBlock block;
    for (;;) {
      while (TakeIf(u":")) continue;
      if (IsSeparator(Next()) || IsAtBlockEnd()) return block;
      ReadStatement(block);
      if (!IsSeparator(Next()) && !Next().Is(u"Else") && !Next().Is(u"End")) Fail(ExpectedEndOfStatement);
    }
  }

  void Add(TBlock& block, const TToken& begin, std::unique_ptr<TStatement> statement) {
    statement->Line = FSource->FirstLine + begin.Line - 1;
    statement->Column = begin.Column;
    block.Add(std::move(statement));
  }

  void ReadStatement(TBlock& block) {
    using TReader = std::unique_ptr<TStatement> (TParser::*)();
    static constexpr std::pair<QStringView, TReader> readers[] = {{u"If", &TParser::ReadIf},
                                                                  {u"For", &TParser::ReadFor},
                                                                  {u"Do", &TParser::ReadDo},
                                                                  {u"While", &TParser::ReadWhile},
                                                                  {u"Select", &TParser::ReadSelect},
                                                                  {u"With", &TParser::ReadWith},
                                                                  {u"Set", &TParser::ReadSet},
                                                                  {u"Call", &TParser::ReadCall},
                                                                  {u"Exit", &TParser::ReadExit},
                                                                  {u"On", &TParser::ReadOnError},
                                                                  {u"Dim", &TParser::ReadDim},
                                                                  {u"Const", &TParser::ReadConst},
                                                                  {u"Public", &TParser::ReadPublic},
                                                                  {u"Private", &TParser::ReadPublic},
                                                                  {u"Sub", &TParser::ReadOuterProcedure},
                                                                  {u"Function", &TParser::ReadOuterProcedure},
                                                                  {u"Class", &TParser::ReadClass}};

    const TToken& begin = Next();
    if (begin.Is(u"ReDim")) {
      Take();
      const bool isPreserving = TakeIf(u"Preserve");
      do Add(block, begin, ReadReDim(isPreserving));
      while (TakeIf(u","));
      return;
    }
    if (begin.Is(u"Erase") && FTokens[FNext + 1].Kind == TTokenKind::Name) {
      Take();
      do Add(block, begin, std::make_unique<TErase>(ReadReference()));
      while (TakeIf(u","));
      return;
    }
    for (const auto& [word, reader] : readers)
      if (begin.Is(word)) {
        Take();
        if (auto statement = (this->*reader)()) Add(block, begin, std::move(statement));
        return;
      }
    if (begin.Is(u"Stop") && IsSeparator(FTokens[FNext + 1])) {
      Take();
      return Add(block, begin, std::make_unique<TNoOperation>());
    }
    if (begin.Is(u"Property") && FTokens[FNext + 1].Kind == TTokenKind::Name) Fail(MustBeInsideClass);
    Add(block, begin, ReadAssignmentOrCall());
  }

  // Where the reference at the beginning of a statement ends. Brackets that only begin an argument, as in
  // "f (a) + b, c", do not belong to it.
  size_t FindEndOfReference() const {
    size_t i = FNext;
    for (;;) {
      if (FTokens[i].Is(u".")) ++i;
      if (FTokens[i].Kind != TTokenKind::Name) return i;
      ++i;
      while (FTokens[i].Is(u"(")) {
        const size_t behind = FindClosingBracket(i) + 1;
        const TToken& next = FTokens[behind];
        if (!next.Is(u"=") && !next.Is(u".") && !next.Is(u"(")) return i;
        i = behind;
      }
      if (!FTokens[i].Is(u".") || IsWithMember(i)) return i;
    }
  }

  // Whether the dot begins an argument, as in "f .Name", rather than going on with what stands before it.
  bool IsWithMember(size_t dot) const { return FWithCount > 0 && FTokens[dot - 1].End < FTokens[dot].Begin; }

  size_t FindClosingBracket(size_t open) const {
    int depth = 0;
    size_t i = open;
    for (;; ++i) {
      if (FTokens[i].Is(u"(")) ++depth;
      if (FTokens[i].Is(u")") && --depth == 0) return i;
      if (FTokens[i].Kind == TTokenKind::EndOfLine || FTokens[i].Kind == TTokenKind::EndOfText)
        FailAt(ExpectedCloseBracket, FTokens[i]);
    }
  }

  std::unique_ptr<TStatement> ReadAssignmentOrCall() {
    const bool isReference =
        Next().Is(u".") || Next().Is(u"Me") || (Next().Kind == TTokenKind::Name && !IsReserved(Next()));
    if (!isReference) Fail(ExpectedStatement);
    if (IsAppending()) return ReadAppending();
    TReferencePointer target = ReadReference(FindEndOfReference());
    if (TakeIf(u"=")) return std::make_unique<TAssignment>(std::move(target), ReadExpression(), false);

    TArguments arguments;
    if (Next().Is(u"(") && IsCallEnd(FTokens[FindClosingBracket(FNext) + 1])) {
      const TToken& bracket = Next();
      arguments = ReadBracketed();
      if (arguments.size() > 1) FailAt(CannotUseBracketsForSub, bracket);
      for (TExpressionPointer& only : arguments) only = std::make_unique<TCopy>(std::move(only));
    } else if (!IsCallEnd(Next())) {
      arguments = ReadArguments();
    }
    return std::make_unique<TCallStatement>(std::move(target), std::move(arguments));
  }

  // Whether the statement begins with "text = text &".
  bool IsAppending() const {
    return Next().Kind == TTokenKind::Name && FTokens[FNext + 1].Is(u"=") &&
           FTokens[FNext + 2].Kind == TTokenKind::Name && FTokens[FNext + 3].Is(u"&") &&
           SameLetters(Next().Text, FTokens[FNext + 2].Text);
  }

  std::unique_ptr<TStatement> ReadAppending() {
    auto variable = MakeName(Take().Text, FIsExplicit);
    Take();
    TExpressionPointer value = ReadExpression();
    if (!dynamic_cast<TJoin*>(value.get()))  // "text = text & a < b"
      return std::make_unique<TAssignment>(std::move(variable), std::move(value), false);
    return std::make_unique<TAppending>(std::move(variable),
                                        std::unique_ptr<TJoin>(static_cast<TJoin*>(value.release())));
  }

  static bool IsCallEnd(const TToken& token) {
    return IsSeparator(token) || token.Is(u"Else") || token.Is(u"End");
  }

  std::unique_ptr<TStatement> ReadCall() {
    TReferencePointer target = ReadReference(FindEndOfReference());
    TArguments arguments;
    if (Next().Is(u"(")) arguments = ReadBracketed();
    return std::make_unique<TCallStatement>(std::move(target), std::move(arguments));
  }

  std::unique_ptr<TStatement> ReadSet() {
    TReferencePointer target = ReadReference();
    Expect(u"=", ExpectedEqual);
    return std::make_unique<TAssignment>(std::move(target), ReadExpression(), true);
  }

  std::unique_ptr<TStatement> ReadIf() {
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

  void ExpectEnd(QStringView word, TSyntaxError error) {
    Expect(u"End", ExpectedEnd);
    Expect(word, error);
  }

  // The statements of a loop, in which it can be left.
  TBlock ReadLoopBlock(int& loops) {
    EndStatement();
    ++loops;
    TBlock block = ReadBlock();
    --loops;
    return block;
  }

  std::unique_ptr<TStatement> ReadFor() {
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

  TDoLoop::TCondition ReadLoopCondition() {
    if (TakeIf(u"While")) return {ReadExpression(), false};
    if (TakeIf(u"Until")) return {ReadExpression(), true};
    if (!IsSeparator(Next())) Fail(ExpectedWhileOrUntil);
    return {};
  }

  std::unique_ptr<TStatement> ReadDo() {
    TDoLoop::TCondition before = ReadLoopCondition();
    TBlock body = ReadLoopBlock(FDoLoops);
    Expect(u"Loop", ExpectedLoop);
    TDoLoop::TCondition behind;
    if (!before.Value) behind = ReadLoopCondition();
    return std::make_unique<TDoLoop>(std::move(before), std::move(body), std::move(behind));
  }

  std::unique_ptr<TStatement> ReadWhile() {
    TDoLoop::TCondition condition{ReadExpression(), false};
    EndStatement();
    TBlock body = ReadBlock();
    Expect(u"Wend", ExpectedWend);
    return std::make_unique<TDoLoop>(std::move(condition), std::move(body), TDoLoop::TCondition());
  }

  std::unique_ptr<TStatement> ReadSelect() {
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

  std::unique_ptr<TStatement> ReadWith() {
    TExpressionPointer object = ReadExpression();
    EndStatement();
    ++FWithCount;
    TBlock body = ReadBlock();
    --FWithCount;
    ExpectEnd(u"With", ExpectedWith);
    return std::make_unique<TWith>(std::move(object), std::move(body));
  }

  std::unique_ptr<TStatement> ReadExit() {
    const TToken& what = Take();
    if (what.Is(u"For") && FForLoops > 0) return std::make_unique<TExit>(TFlow::ExitFor);
    if (what.Is(u"Do") && FDoLoops > 0) return std::make_unique<TExit>(TFlow::ExitDo);
    if (FScope && what.Is(FScope->Kind)) return std::make_unique<TExit>(TFlow::ExitProcedure);
    FailAt(InvalidExit, what);
  }

  std::unique_ptr<TStatement> ReadOnError() {
    if (!TakeIf(u"Error")) Fail(SyntaxError);
    if (TakeIf(u"Resume")) {
      Expect(u"Next", ExpectedNext);
      return std::make_unique<TOnError>(true);
    }
    if (!TakeIf(u"GoTo") || Next().Kind != TTokenKind::Literal || Take().Value.ToText() != u"0")
      Fail(SyntaxError);
    return std::make_unique<TOnError>(false);
  }

  // Declarations. What they say is done when the procedure begins, or the text is known.

  // The array behind the name of a variable, if there is one.
  TValue ReadDimensions() {
    if (!TakeIf(u"(")) return {};
    std::vector<qint64> upperBounds;
    while (!TakeIf(u")")) {
      if (!upperBounds.empty()) Expect(u",", ExpectedCloseBracket);
      if (Next().Kind != TTokenKind::Literal || !Next().Value.IsWhole()) Fail(ExpectedIntegerConstant);
      upperBounds.push_back(Take().Value.GetWhole());
    }
    return TValue(std::make_shared<TArray>(upperBounds, !upperBounds.empty()));
  }

  std::unique_ptr<TStatement> ReadDim() {
    do {
      const TToken& name = TakeName();
      Declare(name, ReadDimensions(), false);
    } while (TakeIf(u","));
    return nullptr;
  }

  std::unique_ptr<TStatement> ReadConst() {
    do {
      const TToken& name = TakeName();
      Expect(u"=", ExpectedEqual);
      Declare(name, ReadLiteral(), true);
    } while (TakeIf(u","));
    return nullptr;
  }

  std::unique_ptr<TStatement> ReadPublic() {
    if (FScope) FailAt(ExpectedStatement, FTokens[FNext - 1]);
    if (TakeIf(u"Const")) return ReadConst();
    if (Next().Is(u"Sub") || Next().Is(u"Function")) {
      Take();
      return ReadOuterProcedure();
    }
    return ReadDim();
  }

  std::unique_ptr<TStatement> ReadReDim(bool isPreserving) {
    TReferencePointer variable = MakeName(TakeName().Text, false);
    TArguments bounds = ReadBracketed();
    const auto isLeftOut = [](const TExpressionPointer& bound) { return !bound; };
    if (bounds.empty() || std::ranges::any_of(bounds, isLeftOut)) Fail(ExpectedExpression);
    return std::make_unique<TReDim>(std::move(variable), std::move(bounds), isPreserving);
  }

  // Procedures.

  std::unique_ptr<TStatement> ReadOuterProcedure() {
    const TToken& kind = FTokens[FNext - 1];
    if (FScope || FNesting > 1) FailAt(ExpectedStatement, kind);
    const TScope scope = ReadProcedure(kind.Text, kind.Is(u"Function"));
    Bind(scope, nullptr);
    const TProcedure* const procedure = scope.Procedure;
    if (FSurroundings.Procedure)
      FDynamicDeclarations.push_back(
          std::make_unique<TDeclaration>(MakeName(procedure->Name, false), TValue(), procedure));
    else
      FProgram->GlobalProcedures.emplace_back(&FMachine.GetGlobal(procedure->Name), procedure);
    return nullptr;
  }

  // From its name on, up to its End.
  TScope ReadProcedure(QStringView kind, bool isFunction) {
    const TToken& name = TakeName();
    auto procedure = std::make_unique<TProcedure>();
    procedure->Name = name.Text.toString();
    procedure->Source = FSource;
    procedure->Line = FSource->FirstLine + name.Line - 1;
    procedure->IsFunction = isFunction;
    TScope scope{procedure.get(), kind, {}};
    FProgram->Procedures.push_back(std::move(procedure));

    FScope = &scope;
    const int forLoops = std::exchange(FForLoops, 0), doLoops = std::exchange(FDoLoops, 0);
    const size_t withCount = std::exchange(FWithCount, 0);
    ReadParameters();
    if (isFunction) DeclareInProcedure(name, TBinding::Result);
    EndStatementOrBody();
    scope.Procedure->Body = ReadBlock();
    const auto error = SameAscii(kind, u"Sub")        ? ExpectedSub
                       : SameAscii(kind, u"Function") ? ExpectedFunction
                                                      : ExpectedProperty;
    ExpectEnd(kind, error);
    FForLoops = forLoops;
    FDoLoops = doLoops;
    FWithCount = withCount;
    FScope = nullptr;
    return scope;
  }

  // "Sub F() x = 1" may stand in one line.
  void EndStatementOrBody() {
    const bool hasBrackets = FTokens[FNext - 1].Is(u")");
    if (!hasBrackets) EndStatement();
  }

  void ReadParameters() {
    if (!TakeIf(u"(")) return;
    std::vector<TParameter>& parameters = FScope->Procedure->Parameters;
    while (!TakeIf(u")")) {
      if (!parameters.empty()) Expect(u",", ExpectedCloseBracket);
      const bool byValue = TakeIf(u"ByVal");
      if (!byValue) TakeIf(u"ByRef");
      const TToken& name = TakeName();
      if (TakeIf(u"(")) Expect(u")", ExpectedCloseBracket);
      parameters.push_back({name.Text.toString(), !byValue});
      DeclareInProcedure(name, TBinding::Parameter);
    }
  }

  // Classes.

  std::unique_ptr<TStatement> ReadClass() {
    if (FScope || FNesting > 1) FailAt(ExpectedStatement, FTokens[FNext - 1]);
    auto definition = std::make_unique<TClassDefinition>();
    definition->Name = TakeName().Text.toString();
    EndStatement();
    FClass = definition.get();
    FProgram->GlobalClasses.emplace_back(&FMachine.GetGlobal(definition->Name), FClass);
    FProgram->Classes.push_back(std::move(definition));

    std::vector<TScope> scopes;
    while (!TakeIf(u"End")) {
      ReadClassMember(scopes);
      EndStatement();
    }
    Expect(u"Class", ExpectedClass);
    for (const TScope& scope : scopes) Bind(scope, FClass);
    FClass = nullptr;
    return nullptr;
  }

  void ReadClassMember(std::vector<TScope>& scopes) {
    const TToken& begin = Next();
    const bool isPrivate = TakeIf(u"Private");
    const bool isPublic = !isPrivate && TakeIf(u"Public");
    const TToken& marker = Next();
    const bool isDefault = Next().Is(u"Default") && FTokens[FNext + 1].Kind == TTokenKind::Name;
    if (isDefault) Take();
    if (isDefault && !isPublic) FailAt(DefaultMustBePublic, marker);

    if (Next().Is(u"Sub") || Next().Is(u"Function")) {
      const TToken& kind = Take();
      scopes.push_back(ReadProcedure(kind.Text, kind.Is(u"Function")));
      AddMethod(begin, *scopes.back().Procedure, isPrivate);
    } else if (Next().Is(u"Property") && FTokens[FNext + 1].Kind == TTokenKind::Name) {
      Take();
      const TToken& kind = Take();
      if (!kind.Is(u"Get") && !kind.Is(u"Let") && !kind.Is(u"Set")) FailAt(ExpectedLetSetGet, kind);
      if (isDefault && !kind.Is(u"Get")) FailAt(DefaultOnlyOnGet, marker);
      scopes.push_back(ReadProcedure(u"Property", kind.Is(u"Get")));
      AddProperty(begin, kind, *scopes.back().Procedure, isPrivate);
    } else {
      if (isDefault) FailAt(DefaultOnWrongMember, marker);
      if (!isPublic && !isPrivate) Expect(u"Dim", ExpectedStatement);
      return ReadFields(isPrivate);
    }
    if (!isDefault) return;
    if (!FClass->DefaultMember.isEmpty()) FailAt(SeveralDefaults, marker);
    FClass->DefaultMember = scopes.back().Procedure->Name;
  }

  void ReadFields(bool isPrivate) {
    do {
      const TToken& name = TakeName();
      const TValue value = ReadDimensions();
      TClassMember member{name.Text.toString(), !isPrivate};
      member.Field = FClass->FieldCount++;
      if (value.GetKind() != TKind::Empty) FClass->InitialValues.push_back({member.Field, value});
      if (!FClass->Members.emplace(member.Name, member).second) FailAt(NameRedefined, name);
    } while (TakeIf(u","));
  }

  void AddMethod(const TToken& begin, const TProcedure& procedure, bool isPrivate) {
    const bool isInitialize = SameAscii(procedure.Name, u"Class_Initialize");
    if (isInitialize || SameAscii(procedure.Name, u"Class_Terminate")) {
      if (!procedure.Parameters.empty()) FailAt(EventHasArguments, begin);
      (isInitialize ? FClass->Initialize : FClass->Terminate) = &procedure;
    }
    TClassMember member{procedure.Name, !isPrivate};
    member.Get = &procedure;
    if (!FClass->Members.emplace(procedure.Name, member).second) FailAt(NameRedefined, begin);
  }

  void AddProperty(const TToken& begin, const TToken& kind, const TProcedure& procedure, bool isPrivate) {
    const auto [entry, isNew] =
        FClass->Members.emplace(procedure.Name, TClassMember{procedure.Name, !isPrivate, true});
    TClassMember& member = entry->second;
    const TProcedure*& accessor = kind.Is(u"Get") ? member.Get : kind.Is(u"Let") ? member.Let : member.Set;
    if (accessor || !member.IsProperty) FailAt(NameRedefined, begin);
    accessor = &procedure;
    member.IsPublic = member.IsPublic || !isPrivate;

    if (!kind.Is(u"Get") && procedure.Parameters.empty()) FailAt(PropertyNeedsArgument, begin);
    const auto indexCount = [&](const TProcedure* other) {
      return other->Parameters.size() - (other == member.Get ? 0 : 1);
    };
    for (const TProcedure* const other : {member.Get, member.Let, member.Set})
      if (other && indexCount(other) != indexCount(&procedure)) FailAt(InconsistentArguments, begin);
  }

  TMachine& FMachine;
  const std::shared_ptr<const TSource> FSource;
  const std::vector<TToken> FTokens;
  size_t FNext = 0;
  const TSurroundings FSurroundings;
  const std::shared_ptr<TProgram> FProgram = std::make_shared<TProgram>();

  bool FIsExplicit;
  size_t FWithCount;
  int FForLoops = 0, FDoLoops = 0, FNesting = 0;
  TScope* FScope = nullptr;
  TClassDefinition* FClass = nullptr;
  TNameMap<bool> FDeclared;
  std::vector<std::unique_ptr<TStatement>> FDynamicDeclarations;
};

}  // namespace

std::shared_ptr<TProgram> ParseProgram(TMachine& machine, const std::shared_ptr<const TSource>& source,
                                       const QString& text, const TSurroundings& surroundings) {
  return TParser(machine, source, text, surroundings).ReadProgram();
}

std::shared_ptr<TProgram> ParseExpression(TMachine& machine, const std::shared_ptr<const TSource>& source,
                                          const QString& text, const TSurroundings& surroundings) {
  return TParser(machine, source, text, surroundings).ReadExpressionOnly();
}

}  // namespace Tarvo::VBScript
