#include <random>

#include <QTemporaryDir>

#include "Support.h"
#include "Utils/ForHosts/BufferedTextFileBuilder.h"
#include "Utils/Host.h"
#include "Utils/ReplaceFile.h"
#include "Utils/Streams.h"

namespace Tarvo {
namespace {

class BufferedFiles : public testing::Test {
 protected:
  QTemporaryDir FFolder;
  QString FPath = FFolder.filePath(u"a"_s);
};

void WriteAt(QIODevice& stream, qint64 position, const QByteArray& bytes) {
  stream.seek(position);
  WriteBytes(stream, bytes);
}

TEST_F(BufferedFiles, HoldTheLastBytesWritten) {
  ReplaceFile(FPath, "0123456789ABCDEF");
  {
    TBufferedFileStream stream(FPath, QIODevice::ReadWrite, 16);
    EXPECT_EQ(stream.read(2), "01");
    WriteAt(stream, 0, QByteArray(32, 'x'));
    WriteAt(stream, 4, "yy");
    WriteAt(stream, 100, "zz");
    EXPECT_EQ(stream.size(), 102);
    stream.seek(2);
    EXPECT_EQ(stream.read(6), "xxyyxx");
    WriteAt(stream, 100, "old");
    WriteAt(stream, 100, QByteArray(16, 'z'));  // as long as the buffer, which begins there
  }
  EXPECT_EQ(ReadFile(FPath), "xxxxyy" + QByteArray(26, 'x') + QByteArray(68, 0) + QByteArray(16, 'z'));
}

TEST_F(BufferedFiles, ReadAndWriteLikeMemory) {
  std::mt19937 random(7);
  const auto below = [&](int limit) { return int(random() % limit); };
  QByteArray expected;
  TBufferedFileStream stream(FPath, QIODevice::ReadWrite | QIODevice::Truncate, 16);
  for (int i = 0; i < 5000; ++i) {
    const int position = below(int(expected.size()) + 5), length = below(40);
    switch (below(8)) {
      case 0:
        stream.SetSize(position);
        expected.resize(std::min<qsizetype>(position, expected.size()));
        expected.append(position - expected.size(), 0);
        break;
      case 1:
      case 2:
      case 3: {
        const QByteArray bytes(length, char('a' + below(26)));
        WriteAt(stream, position, bytes);
        if (length == 0) break;
        if (expected.size() < position + length) expected.append(position + length - expected.size(), 0);
        expected.replace(position, length, bytes);
        break;
      }
      default:
        stream.seek(position);
        ASSERT_EQ(stream.read(length), expected.mid(position, length));
    }
    ASSERT_EQ(stream.size(), expected.size());
  }
  stream.FlushBuffer();
  EXPECT_EQ(ReadFile(FPath), expected);
}

TEST_F(BufferedFiles, ReportWhatCannotBeWritten) {
  EXPECT_THROW(TBufferedFileStream(FFolder.path(), QIODevice::ReadWrite, 16), EException);
  ReplaceFile(FPath, "a");
  QFile readOnly(FPath);
  ASSERT_TRUE(readOnly.open(QIODevice::ReadOnly));

  static QString reported;
  const auto report = [](const QString& text) { reported = text; };
  AssignGlobalErrorReportingProcedure(report);
  {
    TpsBufferedHandleStream stream(readOnly.handle(), 1024);
    WriteBytes(stream, "b");
    EXPECT_THROW(stream.Commit(), EException);
  }
  EXPECT_TRUE(reported.startsWith(u"Stream write error. "));
  RemoveGlobalErrorReportingProcedure(report);
}

TEST_F(BufferedFiles, HavePagesAndAnEnd) {
  TpsBufferedFileStream stream(FPath, 5000, QIODevice::ReadWrite);
  WriteBytes(stream, QByteArray(5119, 'a'));
  EXPECT_EQ(ReadFile(FPath).size(), 0);
  WriteBytes(stream, "bc");
  EXPECT_EQ(ReadFile(FPath).size(), 5119);
  stream.Commit();
  EXPECT_EQ(ReadFile(stream.GetFileName()).size(), 5121);
  EXPECT_FALSE(stream.seek(5122));
  stream.SetSize(3);
  EXPECT_EQ(stream.pos(), 3);

  QFile file(FPath);
  ASSERT_TRUE(file.open(QIODevice::ReadWrite));
  {
    TpsBufferedHandleStream other(file.handle(), 40000);
    EXPECT_EQ(other.read(10), "aaa");
    WriteBytes(other, "d");
  }
  EXPECT_EQ(ReadFile(FPath), "aaad");
}

TEST_F(BufferedFiles, TakeTextPieceByPiece) {
  {
    TBufferedTextFileBuilder text(FPath, QIODevice::WriteOnly, 131072, false, TTextEncoding::Utf8);
    EXPECT_TRUE(text.IsEmpty());
    text.AppendLine(u"ä");
    for (const QChar c : u"😀"_s) text.AppendChar(c);
    EXPECT_FALSE(text.IsEmpty());
    text.Close();
    text.Close();
    EXPECT_EQ(text.GetFileSize(), 11);
    EXPECT_EQ(MessageOf([&] { text.GetPosition(); }), u"File is Closed!"_s);
  }
  EXPECT_EQ(ReadFile(FPath), "\xEF\xBB\xBF\xC3\xA4\r\n\xF0\x9F\x98\x80");
  {
    TBufferedTextFileBuilder text(FPath, QIODevice::ReadWrite, 16, false, TTextEncoding::Utf8);
    EXPECT_TRUE(text.IsEmpty());
    text.Append(u"ab");
  }
  EXPECT_EQ(ReadFile(FPath),
            "\xEF\xBB\xBF"
            "ab\r\n\xF0\x9F\x98\x80");
  {
    TBufferedTextFileBuilder text(FPath, QIODevice::WriteOnly, 16, true, TTextEncoding::Utf16LE);
    text.Append(u"a");
    text.Flush();
    EXPECT_EQ(ReadFile(FPath), QByteArray("\xFF\xFE\x61\x00", 4));
  }
  EXPECT_FALSE(QFile::exists(FPath));
}

}  // namespace
}  // namespace Tarvo
