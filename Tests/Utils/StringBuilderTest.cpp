#include <QTemporaryDir>

#include "Support.h"
#include "Utils/ForHosts/StringBuilder.h"
#include "Utils/Streams.h"

namespace Tarvo {
namespace {

TEST(StringBuilder, PutsPiecesTogether) {
  TKQStringBuilder builder;
  builder.AddString(u"ab").AddString(u'c', 2).AddLine(std::numeric_limits<quint64>::max()).AddLine();
  builder.AddString(true).AddString(-1.5);
  EXPECT_EQ(builder.AsString(), u"abcc18446744073709551615\r\n\r\nTrue-1.5"_s);
  builder.Reset(u"Hello"_s).Insert(0, u'>', 2).Insert(99, u"😀").Remove(2, 3);
  EXPECT_EQ(builder.AsString(), u">>lo😀"_s);
  EXPECT_EQ(builder.Reverse().UpperCase().AsString(), u"😀OL>>"_s);
}

TEST(StringBuilder, Replaces) {
  const QString text = u"aBcAB"_s;
  EXPECT_EQ(TKQStringBuilder(text).ReplaceNoCase(u"ab", u"xyz").AsString(), u"xyzcxyz"_s);
  EXPECT_EQ(TKQStringBuilder(text).ReplaceNoCase(u"ab", u"X", 1, 4).AsString(), u"aBcX"_s);
  EXPECT_EQ(TKQStringBuilder(text).Replace(u"B", u"BB").AsString(), u"aBBcABB"_s);
  EXPECT_EQ(TKQStringBuilder(u"hello"_s).Replace(u"l", u"L", 0, 3).AsString(), u"heLlo"_s);
  for (const auto& [start, count] : {std::pair(0, 6), std::pair(-1, 1), std::pair(1, -1), std::pair(6, 0)})
    EXPECT_THROW(TKQStringBuilder(text).Replace(u"B", u"b", start, count), ArgumentOutOfRangeException);
}

TEST(StringBuilder, SavesUtf16UnlessToldOtherwise) {
  const QTemporaryDir folder;
  const QString path = folder.filePath(u"text"_s);
  const TKQStringBuilder builder(u"ä"_s);
  builder.SaveToFile(path);
  EXPECT_EQ(ReadFile(path), QByteArray("\xFF\xFE\xE4\x00", 4));
  builder.SaveToFile(path, TTextEncoding::Utf8, false);
  EXPECT_EQ(ReadFile(path), "\xC3\xA4");
}

}  // namespace
}  // namespace Tarvo
