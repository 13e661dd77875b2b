#include <QBuffer>

#include "Support.h"
#include "Utils/ForHosts/CodeBaseX.h"

namespace Tarvo {
namespace {

TEST(CodeBaseX, GivesTheFormsOfTheStandard) {
  const struct {
    TCodeBaseX Code;
    QByteArray Bytes, Text;
    TCodeBaseXLayout Layout = {.Padded = true};
  } cases[] = {{KDBase64, "f", "Zg=="},
               {KDBase64, "fo", "Zm8="},
               {KDBase64, "foobar", "Zm9vYmFy"},
               {KDBase64, "f", "Zg", {}},
               {KDBase64, "foobarf", "Zm9v\r\nYmFy\r\nZg==", {true, 4}},
               {KDBase64, "foobar", "Zm9v\r\nYmFy", {true, 4}},
               {KDBase64, "\xFB\xFF", "+/8="},
               {KDBase64URL, "\xFB\xFF", "-_8="},
               {KDBase32, "f", "MY======"},
               {KDBase32, "foobar", "MZXW6YTBOI======"},
               {KDBase16, "foo", "666F6F"},
               {KDBase16, "", "", {true, 1}}};
  for (const auto& [code, bytes, text, layout] : cases) {
    EXPECT_EQ(KDEncodeBaseX(code, bytes, layout), text);
    EXPECT_EQ(KDCalcRequireOutputMemory(code, bytes.size(), layout), text.size());
    EXPECT_EQ(KDDecodeBaseX(code, text), bytes);
  }
  EXPECT_EQ(KDDecodeBaseX(KDBase64, "Zm9v!YmFy"), "foo");
  EXPECT_EQ(KDDecodeBaseX(KDBase64, "Zm9v-_8="), "foo");
}

TEST(CodeBaseX, TreatsStreamsLikeMemory) {
  QByteArray bytes;
  for (int i = 0; i < 100000; ++i) bytes += char(i * 7 + i / 256);
  const TCodeBaseXLayout layout = {true, 76};
  const QByteArray text = KDEncodeBaseX(KDBase64, bytes, layout);

  QBuffer source(&bytes), encoded, decoded;
  for (QBuffer* stream : {&source, &encoded, &decoded}) stream->open(QIODevice::ReadWrite);
  EXPECT_EQ(KDEncodeBaseX(KDBase64, source, encoded, layout), text.size());
  EXPECT_EQ(encoded.data(), text);
  encoded.seek(0);
  EXPECT_EQ(KDDecodeBaseX(KDBase64, encoded, decoded), bytes.size());
  EXPECT_EQ(decoded.data(), bytes);

  // Nothing behind an invalid character counts, however far behind it stands.
  encoded.buffer()[4] = '!';
  encoded.seek(0);
  EXPECT_EQ(KDDecodeBaseX(KDBase64, encoded, decoded), 3);
}

}  // namespace
}  // namespace Tarvo
