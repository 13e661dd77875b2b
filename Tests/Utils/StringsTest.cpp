// Searching, cutting, quoting and replacing; the tokeniser; natural order.
#include <algorithm>

#include "ProjectObjects/FileSets/NaturalSort.h"
#include "Support.h"
#include "Utils/ForHosts/StringTokeniser.h"
#include "Utils/ForHosts/Strings.h"
#include "Utils/FormatSettings.h"
#include "Utils/Secrets.h"
#include "Utils/Strings.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;

TEST(Strings, SplitAtEveryLineEnd) {
  const std::pair<QString, TStringList> cases[] = {{u""_s, {u""_s}},
                                                   {u"a\r\nb"_s, {u"a"_s, u"b"_s}},
                                                   {u"a\r\n"_s, {u"a"_s, u""_s}},
                                                   {u"a\n"_s, {u"a"_s}},
                                                   {u"a\n\rb"_s, {u"a"_s, u""_s, u"b"_s}},
                                                   {u"ä\0😀\rb\r\n\r\n"_s, {u"ä\0😀"_s, u"b"_s, u""_s, u""_s}}};
  for (const auto& [text, lines] : cases) EXPECT_EQ(SplitStr(text), lines) << text.toStdString();
}

TEST(Strings, FindPositions) {
  EXPECT_EQ(FastPos(u"ababab", u"ab"), 1);
  EXPECT_EQ(FastPos(u"ababab", u"ab", 2), 3);
  EXPECT_EQ(FastPos(u"ababab", u"ab", 6), 0);
  EXPECT_EQ(FastPos(u"ab", u""), 0);
  EXPECT_EQ(FastPosNoCase(u"xÄaB", u"äAb"), 0);
  EXPECT_EQ(FastPosNoCase(u"xÄaB", u"ÄAb"), 2);
  EXPECT_EQ(FastPosBack(u"ababab", u"ab", 5), 5);
  EXPECT_EQ(FastPosBack(u"ababa", u"ab", 4), 0);
  EXPECT_EQ(FastPosBack(u"abc", u""), 3);
  EXPECT_EQ(SmartPos(u"AB", u"abab", false, 1, false), 3);
  EXPECT_EQ(FastCharPos3(u"a;b,c", u',', u';', u':', 3), 4);
  EXPECT_EQ(StrCountSubStr(u"aaaaa", u"aa"), 2);
  EXPECT_EQ(StrPosChar(u"abc", u'b', 1), 3);
  EXPECT_EQ(StrPosChar(u"abc", u'b', 2), -1);
}

TEST(Strings, CutOutText) {
  EXPECT_EQ(StrBeforeChar(u"a,b,", u',', 1), u"a"_s);
  EXPECT_EQ(StrBeforeChar(u"a,b,", u',', 2), u""_s);
  EXPECT_EQ(StrAfterChar(u"a,b,c", u',', 2), u"c"_s);
  EXPECT_EQ(StrBeforeLastChar(u"a,b,", u','), u"a"_s);
  EXPECT_EQ(StrAfterLastChar(u"a,b,", u','), u"b,"_s);
  EXPECT_EQ(StrAfterLastChar(u"", u','), u""_s);

  EXPECT_EQ(StrBetweenChar(u"a[b][c]", u'[', 2, u']', 1), u"c"_s);
  EXPECT_EQ(StrBetweenChar(u"a[b]", u'[', 0, u'[', 1), u"a"_s);
  EXPECT_EQ(StrBetweenChar(u"[b]", u'[', 0, u']', 1), u""_s);
  EXPECT_EQ(StrBetweenChar(u"[b]", u'[', 1, u']', 0), u""_s);
  EXPECT_EQ(StrBetween(u"1<<2>>3<<4>>", u"<<", u">>", 1, 2), u"2>>3<<4"_s);
  EXPECT_EQ(StrBetween(u"xÄ<B>text</b>", u"<b>", u"</B>", true), u"text"_s);
  EXPECT_EQ(StrBetween(u"<B>text</B>", u"<b>", u"</b>"), u""_s);

  QString text = u"ab cd efgh"_s;
  EXPECT_EQ(SplitLongString(text, u' ', 7), u"ab cd "_s);
  EXPECT_EQ(SplitLongString(text, u' ', 3), u"efg"_s);
  EXPECT_EQ(text, u"h"_s);
}

TEST(Strings, RefuseImpossibleOccurrences) {
  EXPECT_EQ(MessageOf([] { StrBeforeChar(u"a", QChar(), 0); }),
            u"Occurance for StrBefore can not be less than 1"_s);
  EXPECT_EQ(MessageOf([] { StrAfterChar(u"a", QChar(), 1); }), u"After for StrAfter can not be blank"_s);
  EXPECT_EQ(MessageOf([] { StrBetween(u"a", u"a", u"", -1, 1); }),
            u"BeforeOccurance for StrBetween can not be less than 0"_s);
}

TEST(Strings, EnsureBeginningsAndEndings) {
  EXPECT_EQ(StrEnsureLast(u"a.TXT"_s, u".txt"_s), u"a.TXT"_s);
  EXPECT_EQ(StrEnsureLast(u"txt"_s, u".txt"_s), u"txt.txt"_s);
  EXPECT_EQ(StrEnsureLastIsnt(u"a.TXT"_s, u".txt"), u"a"_s);
  EXPECT_EQ(StrEnsureFirst(u"b"_s, u"ab"_s), u"abb"_s);

  using TEnsure = void (*)(QString&, QChar);
  const struct {
    TEnsure Ensure;
    QString Text, Result;
  } cases[] = {{EnsureLastChar, u"a"_s, u"a/"_s},        {EnsureLastChar, u""_s, u""_s},
               {EnsureFirstChar, u"/a"_s, u"/a"_s},      {EnsureFirstChar, u"a"_s, u"/a"_s},
               {EnsureLastCharNot, u"/a//"_s, u"/a"_s},  {EnsureLastCharNot, u"//"_s, u""_s},
               {EnsureFirstCharNot, u"//a/"_s, u"a/"_s}, {EnsureFirstCharNot, u"//"_s, u"/"_s},
               {EnsureFirstCharNot, u""_s, u""_s}};
  for (const auto& [ensure, text, result] : cases) {
    QString changed = text;
    ensure(changed, u'/');
    EXPECT_EQ(changed, result);
  }
  EXPECT_EQ(PadString(u"7"_s, 3, true, u'0'), u"007"_s);
  EXPECT_EQ(PadString(u"long"_s, 3, false, u'0'), u"long"_s);
}

TEST(Strings, Quote) {
  EXPECT_EQ(StripQuotes(u"'a'b'"_s), u"a'b"_s);
  for (const QString& text : {u"''"_s, u"'a\""_s, u"xax"_s}) EXPECT_EQ(StripQuotes(text), text);
  EXPECT_EQ(DoubleQuoteString(u"'a b'"_s, true), u"\"a b\""_s);
  EXPECT_EQ(DoubleQuoteString(u"\"ab\""_s, true), u"ab"_s);
  EXPECT_EQ(QuoteString(u"ab"_s, false), u"'ab'"_s);
}

TEST(Strings, Replace) {
  EXPECT_EQ(FastReplace(u"xabcxABC"_s, u"ABC", u"1", false), u"x1x1"_s);
  EXPECT_EQ(FastReplace(u"xabcxABC"_s, u"ABC", u"ABCABC", true), u"xabcxABCABC"_s);
  EXPECT_EQ(FastReplace(u"😀ÜBERüber😀"_s, u"über", u"", false), u"😀😀"_s);
  EXPECT_EQ(FastReplace(u"abc"_s, u"", u"x", false), u"abc"_s);
  EXPECT_EQ(SuperFastStringReplace(u"aAa"_s, u"A", u"b", {TReplaceFlag::rfIgnoreCase}), u"bAa"_s);

  QStringList inner;
  const auto replace = [&](const QString& text) {
    inner += text;
    return u"<%"_s + text;
  };
  EXPECT_EQ(FastTagReplace(u"x<%a%>y<%%>z<%b"_s, u"<%", u"%>", replace), u"x<%ay<%z<%b"_s);
  EXPECT_THAT(inner, ElementsAre(u"a"_s, u""_s));
  EXPECT_THROW(FastTagReplace(u"x"_s, u"<", u">", {}), EAssertionFailed);
}

TEST(Strings, TellWhatTheyHold) {
  for (const QStringView text : {u"true", u"FALSE", u"0", u"2.5"}) EXPECT_TRUE(StrIsBool(text));
  EXPECT_FALSE(StrIsBool(u"yes"));
  for (const QStringView text : {u"-2147483648", u"$7F", u"0x7f"}) EXPECT_TRUE(StrIsInt(text));
  for (const QStringView text : {u"2147483648", u"1.0", u""}) EXPECT_FALSE(StrIsInt(text));
  EXPECT_TRUE(StrIsFloat(u"1.5"));
  EXPECT_FALSE(StrIsFloat(u"1,5"));
  EXPECT_FALSE(StrIsChr(u"😀"));
  EXPECT_TRUE(DoesStringHaveWhitespace(u"a\tb"));
  EXPECT_FALSE(DoesStringHaveWhitespace(u"a\u00A0b"));
  EXPECT_TRUE(IsStringMultiline(u"a\nb"));
  EXPECT_FALSE(IsStringMultiline(u"a\n"));
}

TEST(StringTokeniser, CutsAtCharacters) {
  TStringTokeniser tokeniser(u"a;b;c"_s);
  EXPECT_EQ(tokeniser.SkipToToken(u';'), u"a"_s);
  EXPECT_EQ(tokeniser.SkipToToken(u';'), u""_s);
  EXPECT_EQ(tokeniser.PeekNextToken(), u'b');
  EXPECT_EQ(tokeniser.NextToken(), u'b');
  EXPECT_EQ(tokeniser.SkipToToken(u".;"), u"b"_s);
  EXPECT_EQ(tokeniser.GetPosition(), 4);
  tokeniser.NextToken();
  EXPECT_EQ(tokeniser.SkipToToken(u';'), u"c"_s);
  EXPECT_TRUE(tokeniser.EOL());
  EXPECT_EQ(tokeniser.SkipToToken(u';') + tokeniser.SkipToToken(u".;") + tokeniser.SkipToEOL(), u""_s);
  EXPECT_EQ(tokeniser.NextToken(), QChar());
  EXPECT_EQ(tokeniser.GetPosition(), 6);

  tokeniser.SetTheString(u"   x;"_s);
  EXPECT_EQ(tokeniser.SkipToTokenEx(u';', true), u"   x"_s);
  tokeniser.Reset();
  EXPECT_EQ(tokeniser.SkipToToken(u';'), u"x"_s);
  tokeniser.SetTheString(u"  ;ab;"_s);
  EXPECT_EQ(tokeniser.SkipToToken(u";"), u";ab"_s);
  EXPECT_EQ(tokeniser.RemainingString(), u";"_s);
}

TEST(StringTokeniser, CutsAtTexts) {
  TStringTokeniser tokeniser(u"ab--cd"_s);
  EXPECT_EQ(tokeniser.SkipToString(u"--", false), u"ab"_s);
  EXPECT_EQ(tokeniser.Token(), u'c');
  EXPECT_EQ(tokeniser.SkipToString(u"--", false), u""_s);
  EXPECT_TRUE(tokeniser.EOL());
  tokeniser.Reset();
  EXPECT_EQ(tokeniser.SkipToString(u"--", true), u"ab--"_s);

  tokeniser.SetTheString(u"a=b"_s);
  tokeniser.CheckToken(u'=');
  EXPECT_EQ(MessageOf([&] { tokeniser.CheckToken(u'='); }), u"Expected: = but found : b"_s);
}

TEST(Secrets, AreMaskedInTexts) {
  TSecrets secrets;
  for (const QString& secret :
       {u"pass"_s, u"password"_s, u"wordless"_s, u"abc"_s, u"a\"b\\\"c"_s, u"ü b+/%"_s, u"ü&/"_s, {}})
    secrets.Add(secret);
  const struct {
    QString Text, Masked;
  } cases[] = {{u"password pass Pass"_s, u"***** ***** Pass"_s},
               {u"a passwordless user"_s, u"a ***** user"_s},  // two that overlap
               {u"passpass"_s, u"**********"_s},
               {u"abc pas"_s, u"abc pas"_s},
               {u"\"a\\\"b\\\\\\\"c\" a\"b\\\"c"_s, u"\"*****\" *****"_s},
               // As programs write it in web addresses. Some leave + and / as they are.
               {u"//u:%C3%BC%20b%2B%2F%25@h p=%c3%bc+b%2b/%25& %C3%BC%20b+/%25 %FC%20b+/%"_s,
                u"//u:*****@h p=*****& ***** *****"_s},
               {u"%C3%BC%26%2F b+/% 100%C"_s, u"%C3%BC%26%2F b+/% 100%C"_s},
               {{}, {}}};
  for (const auto& [text, masked] : cases) EXPECT_EQ(secrets.Mask(text), masked);
  // Output comes line by line.
  secrets.Add(u"  first line\r\n\tsec\"ond\n\nx\n"_s);
  EXPECT_EQ(secrets.Mask(u"a first line, sec\"ond sec\\\"ond x"_s), u"a *****, ***** ***** x"_s);
  secrets.Add(u"\x1B[1mtop\rsecret\a"_s);  // without what the log leaves out of it
  EXPECT_EQ(secrets.Mask(u"[1mtopsecret"_s), u"*****"_s);
  EXPECT_EQ(TSecrets().Mask(u"text"_s), u"text"_s);
}

TEST(NaturalSort, OrdersNumbersByValue) {
  std::vector<QString> names = {u"a"_s, u"file10"_s, u"1"_s, u"a1"_s, u"B"_s, u"file2"_s, u"01"_s, u"a1b"_s};
  std::ranges::sort(names, [](const QString& a, const QString& b) { return XPSortCompareStrings(a, b) < 0; });
  EXPECT_THAT(names,
              ElementsAre(u"01"_s, u"1"_s, u"a1b"_s, u"a1"_s, u"a"_s, u"B"_s, u"file2"_s, u"file10"_s));
  EXPECT_LT(XPSortCompareStrings(u"n99999999999999999999", u"n100000000000000000000"), 0);
  EXPECT_EQ(XPSortCompareStrings(u"File2", u"fILE2"), 0);
}

}  // namespace
}  // namespace Tarvo
