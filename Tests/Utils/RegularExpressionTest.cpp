#include <thread>

#include "Support.h"
#include "Utils/RegularExpression.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;

TEST(RegularExpression, CountsPositionsInUnits) {
  const TMatch match = RegEx::Match(u"ä😀x=42"_s, u"(\\w)=(\\d+)"_s);
  EXPECT_TRUE(match.GetSuccess());
  EXPECT_EQ(match.GetIndex(), 4);
  EXPECT_EQ(match.GetLength(), 4);
  EXPECT_EQ(match.GetGroup(1).GetValue(), u"x"_s);
  EXPECT_EQ(match.GetGroup(2).GetValue(), u"42"_s);
  EXPECT_EQ(match.GetGroup(2).GetIndex(), 6);
  EXPECT_FALSE(match.GetGroup(3).GetSuccess());
  EXPECT_FALSE(match.GetGroup(u"name"_s).GetSuccess());

  const TMatch none = match.NextMatch();
  EXPECT_FALSE(none.GetSuccess());
  EXPECT_EQ(none.GetIndex(), 0);
  EXPECT_EQ(none.GetValue(), QString());
  EXPECT_EQ(none.GetGroupCount(), 0);
  EXPECT_FALSE(none.NextMatch().GetSuccess());
}

TEST(RegularExpression, HasOptions) {
  const struct {
    QString Input, Pattern;
    RegExOptions Options;
    bool IsMatch;
  } cases[] = {{u"b"_s, u"ABC"_s, {}, false},
               {u"xabc"_s, u"ABC"_s, {}, false},
               {u"xabc"_s, u"ABC"_s, {RegExOption::IgnoreCase}, true},
               {u"Ä"_s, u"ä"_s, {RegExOption::IgnoreCase}, true},
               {u"a\r\nb\nc"_s, u"^b$"_s, {}, false},
               {u"a\r\nb\nc"_s, u"^b$"_s, {RegExOption::MultiLine}, true},
               {u"a\rb"_s, u"a.b"_s, {}, false},
               {u"a\rb"_s, u"a.b"_s, {RegExOption::SingleLine}, true},
               {u"ab"_s, u"a b # both"_s, {RegExOption::IgnorePatternSpace}, true},
               {u"aa"_s, u"(a)(?<x>a)"_s, {RegExOption::ExplicitCapture}, true}};
  for (const auto& [input, pattern, options, isMatch] : cases)
    EXPECT_EQ(RegEx::IsMatch(input, pattern, options), isMatch) << pattern.toStdString();
  EXPECT_EQ(RegEx::Match(u"aa"_s, u"(a)(?<x>a)"_s, {RegExOption::ExplicitCapture}).GetGroupCount(), 2);
}

TEST(RegularExpression, SearchesInARange) {
  const TRegularExpression letters(u"[a-z]+$"_s);
  EXPECT_EQ(letters.Match(u"abcdef"_s, 3, 2).GetValue(), u"cd"_s);
  EXPECT_EQ(letters.Match(u"abcdef"_s, 5).GetValue(), u"ef"_s);
  EXPECT_EQ(letters.Match(u"abcdef"_s, -5, 100).GetValue(), u"abcdef"_s);
  EXPECT_FALSE(letters.Match(u"abcdef"_s, 3, -1).GetSuccess());
  EXPECT_FALSE(letters.IsMatch(u"abcdef"_s, 8));
  // A position inside a letter is that of the next one, and the end of a range may cut a letter.
  EXPECT_EQ(RegEx::NewRegularExpression(u"."_s).Match(u"😀a"_s, 2).GetValue(), u"a"_s);
  EXPECT_EQ(RegEx::NewRegularExpression(u"."_s).Match(u"😀a"_s, 1, 1).GetLength(), 1);
}

TEST(RegularExpression, TakesHalfALetterForAReplacementCharacter) {
  const QString text = u"a"_s + QChar(0xD83D) + u"b"_s;
  EXPECT_TRUE(RegEx::IsMatch(text, u"^a\\x{FFFD}b$"_s));
  EXPECT_EQ(RegEx::Match(text, u"a.b"_s).GetValue(), text);
  EXPECT_EQ(RegEx::Replace(text, u"a"_s, u"x"_s), u"x"_s + text.mid(1));
}

TEST(RegularExpression, ReplacesByTemplate) {
  const struct {
    QString Template, Result;
  } cases[] = {{u"$2-$1"_s, u"<42-key>"_s},
               {u"\\2\\0"_s, u"<42key=42>"_s},
               {u"${name}${1}0$10"_s, u"<keykey0key0>"_s},
               {u"\\U$1\\E \\L$1 ÄB"_s, u"<KEY key äb>"_s},
               {u"C:\\temp $ $x ${none} ${ \\\\ \\$1"_s, u"<C:\\temp $ $x ${none} ${ \\ $1>"_s},
               {u"$3$"_s, u"<$3$>"_s}};
  for (const auto& [replacement, result] : cases)
    EXPECT_EQ(RegEx::Replace(u"<key=42>"_s, u"(?<name>\\w+)=(\\d+)"_s, replacement), result);
  EXPECT_EQ(RegEx::Match(u"a1"_s, u"\\d"_s).Result(u"[$0]"_s), u"[1]"_s);
}

TEST(RegularExpression, ReplacesAsOftenAsAsked) {
  const TRegularExpression digit(u"\\d"_s);
  EXPECT_EQ(digit.Replace(u"a1b2"_s, u"#"_s), u"a#b#"_s);
  EXPECT_EQ(digit.Replace(u"a1b2"_s, u"#"_s, 1), u"a#b2"_s);
  EXPECT_EQ(digit.Replace(u"a1b2"_s, u"#"_s, 0), u"a#b#"_s);
  const auto twice = [](const TMatch& match) { return match.GetValue() + match.GetValue(); };
  EXPECT_EQ(digit.Replace(u"a1b2"_s, twice), u"a11b22"_s);
  EXPECT_EQ(RegEx::Replace(u"a😀\r\nb"_s, u"$"_s, u"!"_s, {RegExOption::MultiLine}), u"a😀!\r\nb!"_s);
  EXPECT_EQ(RegEx::Replace(u"axb"_s, u"x*"_s, u"-"_s), u"-a--b-"_s);
}

TEST(RegularExpression, Splits) {
  const TRegularExpression comma(u"(,)|(;)"_s);
  EXPECT_THAT(RegEx::Split(u"a,b,c"_s, u","_s), ElementsAre(u"a"_s, u"b"_s, u"c"_s));
  EXPECT_THAT(comma.Split(u"a,b;c"_s), ElementsAre(u"a"_s, u","_s, u"b"_s, u";"_s, u"c"_s));
  EXPECT_THAT(comma.Split(u"a,b;c"_s, 2), ElementsAre(u"a"_s, u","_s, u"b;c"_s));
  EXPECT_THAT(comma.Split(u"a,b;c"_s, 1), ElementsAre(u"a,b;c"_s));
  EXPECT_THAT(comma.Split(u"a,b;c"_s, 0, 3), ElementsAre(u"a,b"_s, u";"_s, u"c"_s));
  EXPECT_EQ(RegEx::Split(QString(200, u','), u","_s).size(), 100u);
}

TEST(RegularExpression, EscapesText) {
  EXPECT_EQ(RegEx::Escape(u"a.b*c?"_s, false), u"a\\.b\\*c\\?"_s);
  EXPECT_EQ(RegEx::Escape(u"a.b*c?"_s, true), u"a\\.b(.*)c(.)"_s);
  const QString special = u"\\[]^$.|?*+(){}\r\n\\*"_s;
  EXPECT_EQ(RegEx::Match(u"x"_s + special, RegEx::Escape(special, false)).GetValue(), special);
  EXPECT_TRUE(RegEx::Escape(special, false).contains(u"\\}\\r\\n\\\\"));
}

TEST(RegularExpression, ReportsWhatItCannotDo) {
  const TRegularExpression invalid(u"ä("_s);
  for (int i = 0; i < 2; ++i)
    EXPECT_EQ(MessageOf([&] { invalid.IsMatch(u"a"_s); }),
              u"Error in regular expression at offset 3: missing closing parenthesis"_s);
  EXPECT_THROW(RegEx::NewRegularExpression(u"("_s, {RegExOption::Compiled}), ERegularExpressionError);

  // Neither gives up quietly: the first needs too many steps, the second only more memory than usual.
  EXPECT_THROW(RegEx::IsMatch(QString(40, u'a') + u'!', u"(*LIMIT_MATCH=1000)^(a+)+$"_s),
               ERegularExpressionError);
  EXPECT_TRUE(RegEx::IsMatch(QString(100000, u'a') + u'b', u"^(?:(a)|b)*$"_s));
}

TEST(RegularExpression, ServesManyThreads) {
  const TRegularExpression word(u"\\w+$"_s);
  std::atomic<int> found = 0;
  {
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
      threads.emplace_back([&] {
        for (int j = 0; j < 100; ++j)
          found += word.IsMatch(u"a b"_s) && word.Match(u"a b"_s).GetValue() == u"b"_s;
      });
  }
  EXPECT_EQ(found, 400);
}

}  // namespace
}  // namespace Tarvo
