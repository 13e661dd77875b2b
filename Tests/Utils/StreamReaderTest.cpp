#include <QBuffer>

#include "Support.h"
#include "Utils/Files/StreamReader.h"

namespace Tarvo {
namespace {

std::shared_ptr<QBuffer> StreamOf(const QByteArray& bytes) {
  auto stream = std::make_shared<QBuffer>();
  stream->setData(bytes);
  stream->open(QIODevice::ReadOnly);
  return stream;
}

TEST(StreamReader, FindsTheEncoding) {
  const QByteArray utf16 = EncodeText(u"ä😀", TTextEncoding::Utf16LE, true);
  TStreamReader detecting(StreamOf(utf16));
  EXPECT_EQ(detecting.ReadToEnd(), u"ä😀"_s);
  EXPECT_EQ(detecting.GetCurrentEncoding(), TTextEncoding::Utf16LE);
  detecting.Rewind();
  EXPECT_EQ(detecting.ReadLine(), u"ä😀"_s);

  EXPECT_EQ(TStreamReader(StreamOf("\xEF\xBB\xBF\xC3\xA4"), TTextEncoding::Utf8, false).ReadToEnd(), u"ä"_s);
  EXPECT_EQ(TStreamReader(StreamOf("\xE4\x80"), TTextEncoding::Ansi, false).ReadToEnd(), u"ä€"_s);
}

TEST(StreamReader, EndsLinesAtEveryLineEnd) {
  TStreamReader reader(StreamOf("a\r\nb\rc\nd"));
  for (const QString& line : {u"a"_s, u"b"_s, u"c"_s, u"d"_s}) {
    EXPECT_FALSE(reader.EndOfStream());
    EXPECT_EQ(reader.ReadLine(), line);
  }
  EXPECT_TRUE(reader.EndOfStream());
  EXPECT_EQ(reader.ReadLine() + reader.Read(1) + reader.ReadToEnd(), u""_s);
  EXPECT_EQ(reader.Peek(), -1);
  EXPECT_EQ(reader.Read(), -1);
}

// Characters and line ends come out whole wherever the pieces of the stream end.
TEST(StreamReader, KeepsCharactersWhole) {
  for (const auto encoding : {TTextEncoding::Utf8, TTextEncoding::Utf16LE, TTextEncoding::Utf16BE})
    for (int shift = 0; shift < 8; ++shift) {
      const QString line = QString(shift, u'x') + u"ä€😀"_s.repeated(40),
                    text = (line + u"\r\n"_s).repeated(9);
      TStreamReader reader(StreamOf(EncodeText(text, encoding)), encoding, true, 128);
      EXPECT_EQ(reader.ReadLine(), line);
      EXPECT_EQ(reader.Peek(), line[0].unicode());
      EXPECT_EQ(reader.Read(line.size() + 1), line + u'\r');
      EXPECT_EQ(reader.Read(), u'\n');
      for (int i = 2; i < 9; ++i) EXPECT_EQ(reader.ReadLine(), line);
      EXPECT_TRUE(reader.EndOfStream());
    }
}

TEST(StreamReader, EndsInsideACharacter) {
  const std::pair<QByteArray, TTextEncoding> cases[] = {{"a\xC3", TTextEncoding::Utf8},
                                                        {QByteArray("a\0b", 3), TTextEncoding::Utf16LE}};
  for (const auto& [bytes, encoding] : cases) {
    TStreamReader reader(StreamOf(bytes), encoding);
    EXPECT_EQ(reader.ReadToEnd(), u"a\uFFFD"_s);
    EXPECT_TRUE(reader.EndOfStream());
  }
}

}  // namespace
}  // namespace Tarvo
