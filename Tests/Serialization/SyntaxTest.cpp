// The framework that the text format of projects and the expression language share, with a small grammar:
// words in parentheses, as in "(a (b c))".
#include <QBuffer>

#include "Serialization/BaseParser.h"
#include "Support.h"

namespace Tarvo {
namespace {

TEST(TextPosition, Compares) {
  const TTextPosition early{10, 2, 3}, late{20, 2, 7};
  EXPECT_EQ(early.CompareTo(late), 1);
  EXPECT_EQ(late.CompareTo({30, 3, 1}), 1);
  EXPECT_TRUE(early.IsEqualTo({99, 2, 3}));
  EXPECT_EQ(TTextPosition::Last(early, late).Offset, 20);
  EXPECT_TRUE(TTextPosition().IsEmpty());
  EXPECT_FALSE(TTextPosition::Zero().IsEmpty());

  const TTextPositionRange range{late, early};
  EXPECT_EQ(range.GetNormalised().ToString(),
            u"[( Char :3, Line:2, Offset:10) ,( Char :7, Line:2, Offset:20) )"_s);
  EXPECT_EQ(range.GetLength(), 10);
  EXPECT_TRUE(range.Contains(20));
  EXPECT_FALSE(range.Contains(21));
  EXPECT_TRUE(TTextPositionRange().IsEmpty());
}

TEST(TextPosition, RangesWorkInEitherOrder) {
  const TTextRange range{5, 2};
  EXPECT_FALSE(range.IsNormalised());
  EXPECT_EQ(range.GetLength(), -3);
  EXPECT_EQ(range.GetAbsoluteLength(), 3);
  EXPECT_TRUE(range.Contains(3));
  EXPECT_FALSE(range.Contains(6));
  EXPECT_TRUE(range.IsEqualTo({2, 5}));
  EXPECT_TRUE(range.BordersOn(TTextRange{2, 1}));
  EXPECT_TRUE(range.IntersectsWith({5, 9}));
  EXPECT_FALSE(range.IntersectsWith({6, 9}));
  EXPECT_EQ(range.CompareTo({3, 4}), 1);
  EXPECT_EQ(TTextRange::Union(range, TTextRange::FromSpan(8, 2)).ToString(), u"(2,10)"_s);
  EXPECT_TRUE((TTextRange{4, -1}.Contains(4)));
  EXPECT_FALSE((TTextRange{4, -1}.Contains(3)));
}

TEST(TextReader, ReadsBothWays) {
  TTextReader reader(u"ab"_s);
  EXPECT_EQ(reader.Peek(2), u'b');
  EXPECT_TRUE(reader.ReadTo(u'b'));
  EXPECT_EQ(reader.PeekReverse(1), u'a');
  EXPECT_EQ(reader.PeekReverse(0), u'b');
  EXPECT_EQ(reader.Peek(), QChar());
  EXPECT_EQ(reader.ReadReverse(), QChar());
  EXPECT_EQ(reader.Read(), u'b');
  EXPECT_EQ(reader.Read(), QChar());
  EXPECT_EQ(reader.GetOffset(), 3);
  EXPECT_EQ(reader.SubString(2, 9), u"b");
  EXPECT_EQ(reader.SubString(0, 1), u"");
  EXPECT_TRUE(TTextReader(QString()).IsAtEnd());
}

TEST(TextReader, CountsLines) {
  TTextReader reader(u"a\r\nb\nc\rd"_s);
  reader.Push();
  for (const auto& [offset, line, character] : {TTextPosition{2, 1, 2},
                                                {3, 2, 1},
                                                {4, 2, 1},
                                                {5, 2, 2},
                                                {6, 3, 1},
                                                {7, 3, 2},
                                                {8, 4, 1},
                                                {9, 4, 2}}) {
    reader.Read();
    EXPECT_EQ(reader.GetOffset(), offset);
    EXPECT_EQ(reader.GetPosition().Line, line);
    EXPECT_EQ(reader.GetPosition().Character, character);
  }
  reader.SetOffset(6);
  reader.ReadReverse();
  EXPECT_TRUE(reader.GetPosition().IsEqualTo({5, 2, 2}));
  reader.Push();
  reader.Drop();
  EXPECT_TRUE(reader.PopAll());
  EXPECT_EQ(reader.GetOffset(), 1);
  EXPECT_FALSE(reader.HasStackEntries());
  EXPECT_FALSE(reader.Pop());
}

TEST(TextReader, DecodesStreams) {
  QBuffer stream;
  stream.setData("xx\xC3\xA4");
  stream.open(QIODevice::ReadOnly);
  stream.seek(2);
  EXPECT_EQ(TTextReader(stream).GetContent(), u"ä"_s);
}

enum class TTestTokenKind { tkWord, tkOpen, tkClose, tkBlank, tkEnd };

class TTestLexer final : public TBaseLexer<TTestTokenKind> {
 public:
  using TBaseLexer::TBaseLexer;

  TTestTokenKind GetEndTokenID() const override { return TTestTokenKind::tkEnd; }
  TToken<TTestTokenKind> Next() override {
    const QChar c = Reader().Read();
    if (c.isNull()) return CreateToken(TTestTokenKind::tkEnd, u"the end");
    if (c == u'(') return CreateToken(TTestTokenKind::tkOpen);
    if (c == u')') return CreateToken(TTestTokenKind::tkClose);
    const bool isBlank = c.isSpace();
    while (!Reader().IsAtEnd() && Reader().Peek().isSpace() == isBlank && !u"()"_s.contains(Reader().Peek()))
      Reader().Read();
    return CreateToken(isBlank ? TTestTokenKind::tkBlank : TTestTokenKind::tkWord);
  }
};

TEST(Lexer, GivesTokensTheirPlaces) {
  TTextReader reader(u"ab\r\n cd"_s);
  reader.SetOffset(4);
  TTestLexer lexer(reader);
  const auto word = lexer.Next();
  EXPECT_EQ(word.GetValue(), u"ab");
  EXPECT_EQ(word.GetTokenIndex(), 1);
  EXPECT_TRUE(word.GetStartPosition().IsEqualTo({1, 1, 1}));
  EXPECT_TRUE(lexer.Next().GetEndPosition().IsEqualTo({6, 2, 2}));

  lexer.Push();
  EXPECT_EQ(lexer.PeekNext().GetTokenIndex(), 3);
  EXPECT_EQ(lexer.PeekNext().GetValue(), u"cd");
  EXPECT_EQ(lexer.Next().GetTokenIndex(), 3);
  EXPECT_EQ(lexer.Next().ToDisplayString(), u"the end");
  EXPECT_EQ(lexer.Next().GetValue(), u"");
  lexer.Pop();
  EXPECT_TRUE(lexer.Next().GetStartPosition().IsEqualTo({6, 2, 2}));
}

enum class TTestNodeType { ntGroup, ntWord };
enum class TTestErrorType { ExpectedClose, ExpectedOpen };

class TTestNode : public TASTNodeBase<TTestNodeType> {
 public:
  TTestNode(TTestNodeType type, const TToken<TTestTokenKind>& token) : FType(type) {
    SetStartTextPosition(token.GetStartPosition());
    SetEndTextPosition(token.GetEndPosition());
  }
  TTestNodeType GetNodeType() const override { return FType; }

 private:
  TTestNodeType FType;
};

class TTestParser : public TBaseParser<TTestLexer, TTestNodeType, TTestErrorType> {
 protected:
  void DoParse(TResult& result) override {
    AdvanceToNext();
    result.AST = MatchGroup();
  }

  QString GetErrorString(TTestErrorType type, const QString& got, const QString&) const override {
    return (type == TTestErrorType::ExpectedClose ? u"Expected ) but got "_s : u"Expected ( but got "_s) +
           got + u'.';
  }

 private:
  std::shared_ptr<TTestNode> MatchGroup() {
    const auto group = std::make_shared<TTestNode>(TTestNodeType::ntGroup, CurrentToken());
    if (!AdvanceToNextIf(TTestTokenKind::tkOpen)) {
      ReportError(TTestErrorType::ExpectedOpen);
      ReportError(TTestErrorType::ExpectedClose);  // at the same place
    }
    while (!Expect(TTestTokenKind::tkClose) && !Expect(TTestTokenKind::tkEnd)) {
      if (Expect(TTestTokenKind::tkOpen)) {
        group->AddChildNode(MatchGroup());
      } else {
        if (Expect(TTestTokenKind::tkWord))
          group->AddChildNode(std::make_shared<TTestNode>(TTestNodeType::ntWord, CurrentToken()));
        AdvanceToNext();
      }
    }
    group->SetEndTextPosition(CurrentToken().GetEndPosition());
    if (!AdvanceToNextIf(TTestTokenKind::tkClose)) ReportError(TTestErrorType::ExpectedClose);
    return group;
  }
};

TEST(Parser, BuildsATree) {
  const auto result = TTestParser().Parse(u"(a (b c))"_s);
  EXPECT_TRUE(result.Errors.empty());
  EXPECT_EQ(result.Range.ToString(), u"(1,10)"_s);
  const auto& root = *result.AST;
  EXPECT_EQ(root.GetChildNodes().size(), 2u);
  EXPECT_TRUE(root.FindNode(7)->IsType(TTestNodeType::ntGroup));
  const auto word = root.FindNodeRecursive(8);
  EXPECT_EQ(word->GetTextRange().ToString(), u"(7,8)"_s);
  EXPECT_EQ(root.FindDescendant(8, TTestNodeType::ntGroup), root.GetChildNodes()[1]);
  EXPECT_EQ(root.FindDescendant(2, TTestNodeType::ntGroup), nullptr);
  EXPECT_EQ(word->FindAncestor(TTestNodeType::ntGroup), root.GetChildNodes()[1]);
  EXPECT_EQ(word->FindAncestor(TTestNodeType::ntWord), nullptr);
}

TEST(Parser, ShowsWhereErrorsLie) {
  TTestParser parser;
  const auto twice = parser.Parse(u"first\nword"_s);
  ASSERT_EQ(twice.Errors.size(), 2u);
  EXPECT_EQ(twice.Errors[0].ErrorDescription,
            u"[Expression Error]: Expected ( but got first. [\u2038first\nword]"_s);
  EXPECT_EQ(twice.Errors[1].ErrorDescription,
            u"[Expression Error]: Expected ) but got the end. [first\nword\u2038]"_s);
  EXPECT_TRUE(twice.Errors[1].TextPositionRange.Start.IsEqualTo({11, 2, 5}));

  // The window is 50 characters wide: the tokens, and as much on both sides.
  const QString blanks(60, u' ');
  EXPECT_EQ(DescribeParseError(u"No."_s, blanks + u"abcx"_s + blanks, {61, 64}, {64, 65}),
            u"[Expression Error]: No. ["_s + blanks.left(23) + u"abc\u2038x"_s + blanks.left(23) + u']');
  // Of a long token it shows what is near the place.
  EXPECT_EQ(DescribeParseError(u"No."_s, u"a"_s + blanks + u"b"_s, {2, 62}, {}),
            u"[Expression Error]: No. ["_s + blanks.left(50) + u"\u2038]"_s);
  EXPECT_LT(parser.Parse(QString(1000, u'x')).Errors[0].ErrorDescription.size(), 200);
}

}  // namespace
}  // namespace Tarvo
