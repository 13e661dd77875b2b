// Lists of texts, of the lines of a file, and of texts with objects.
#include <QBuffer>
#include <QFile>
#include <QTemporaryDir>

#include "Support.h"
#include "Utils/ForHosts/InterfacedStringList.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;

TEST(StringList, KeepsItsOrder) {
  TStringList list = {u"b"_s, u"C"_s, u"a"_s};
  list.Sort();
  EXPECT_THAT(list, ElementsAre(u"a"_s, u"b"_s, u"C"_s));
  list.AddSorted(u"BB"_s);
  list.AddSorted(u"c"_s);
  EXPECT_THAT(list, ElementsAre(u"a"_s, u"b"_s, u"BB"_s, u"C"_s));
  qsizetype index = 0;
  EXPECT_FALSE(list.Find(u"z", index));
  EXPECT_EQ(index, 4);
}

TEST(StringList, TakesAnyLineBreak) {
  const TStringList list = TStringList::FromText(u"a\r;b;;"_s, u";");
  EXPECT_THAT(list, ElementsAre(u"a\r"_s, u"b"_s, u""_s));
  EXPECT_EQ(list.GetText(u";"), u"a\r;b;;"_s);
  EXPECT_THAT(TStringList::FromText(u"ab"_s, u""), ElementsAre(u"ab"_s));
}

TEST(StringList, FitsIntoOneLine) {
  const struct {
    TStringList Items;
    QString Commas, Tabs;
  } cases[] = {{{}, u""_s, u""_s},
               {{u""_s}, u"\"\""_s, u"\"\""_s},
               {{u"a"_s, u""_s, u"b"_s, u""_s}, u"a,,b,"_s, u"a\t\"\"\tb\t\"\""_s},
               {{u"a b"_s, u"\"c\""_s, u"d,e"_s, u"\r\n"_s},
                u"\"a b\",\"\"\"c\"\"\",\"d,e\",\"\r\n\""_s,
                u"\"a b\"\t\"\"\"c\"\"\"\td,e\t\"\r\n\""_s}};
  for (const auto& [items, commas, tabs] : cases) {
    EXPECT_EQ(items.GetDelimitedText(), commas);
    EXPECT_EQ(items.GetDelimitedText(u'\t'), tabs);
    TStringList read;
    read.SetDelimitedText(commas);
    EXPECT_EQ(read, items);
    read.SetDelimitedText(tabs, u'\t');
    EXPECT_EQ(read, items);
  }
  TStringList read;
  read.SetDelimitedText(u" a  b , c\"d \"e f"_s);
  EXPECT_THAT(read, ElementsAre(u"a"_s, u"b"_s, u"c\"d"_s, u"e f"_s));
}

// A file that is loaded and saved stays as it was, whatever it holds.
TEST(StringList, KeepsTheFormOfAFile) {
  const struct {
    QByteArray Bytes;
    TStringList Lines;
  } cases[] = {{"", {}},
               {"a\r\n", {u"a"_s, u""_s}},
               {"\xEF\xBB\xBF\xC3\xA4\n\nb\n", {u"ä"_s, u""_s, u"b"_s, u""_s}},
               {"\xE4\r\nb", {u"ä"_s, u"b"_s}},
               {"a\r\nb\nc\rd\r\n", {u"a\r\n"_s, u"b"_s, u"c\r"_s, u"d\r\n"_s, u""_s}},
               {"a\r\nb\r\r\r\n", {u"a"_s, u"b\r\r\r\n"_s, u""_s}},
               {"a\rb\r", {u"a"_s, u"b"_s, u""_s}},
               {QByteArray("a\0b\r\n\xF0\x9F\x98\x80", 9), {u"a\0b"_s, u"😀"_s}},
               {QByteArray("\xFF\xFE\xE4\x00\r\x00\n\x00", 8), {u"ä"_s, u""_s}}};
  const QTemporaryDir folder;
  QFile file(folder.filePath(u"lines"_s));
  TTarvoStringList list;
  for (const auto& [bytes, lines] : cases) {
    QBuffer stream;
    stream.setData(bytes);
    stream.open(QIODevice::ReadOnly);
    list.LoadFromStream(stream);
    EXPECT_EQ(list, lines);
    list.SaveToFile(file.fileName());
    file.open(QIODevice::ReadOnly);
    EXPECT_EQ(file.readAll(), bytes);
    file.close();
  }
  list = {u"é"_s};
  list.SaveToFile(file.fileName(), TTextEncoding::Utf16BE);
  file.open(QIODevice::ReadOnly);
  EXPECT_EQ(file.readAll(), QByteArray("\xFE\xFF\x00\xE9", 4));
}

TEST(InterfacedStringList, HoldsObjects) {
  const auto one = std::make_shared<int>(1), two = std::make_shared<int>(2);
  TInterfacedStringList<int> list;
  EXPECT_EQ(list.AddObject(u"Key=b"_s, one), 0);
  EXPECT_EQ(list.Add(u"a"_s), 1);
  list.InsertObject(1, u"c"_s, two);
  EXPECT_EQ(list.GetText(), u"Key=b\r\nc\r\na\r\n"_s);
  EXPECT_EQ(list.IndexOf(u"A"), 2);
  EXPECT_EQ(list.IndexOfName(u"key"), 0);
  EXPECT_EQ(list.IndexOfObject(two), 1);
  EXPECT_EQ(list.IndexOfObject(nullptr), -1);

  list.Move(0, 2);
  EXPECT_EQ(list.GetText(), u"c\r\na\r\nKey=b\r\n"_s);
  list.Move(2, 1);
  list.Exchange(0, 2);
  EXPECT_EQ(list.GetText(), u"a\r\nKey=b\r\nc\r\n"_s);
  list.SetObject(0, two);
  list.Sort();
  EXPECT_EQ(list.GetObject(0), two);
  qsizetype index = 0;
  EXPECT_TRUE(list.Find(u"KEY=B", index));
  EXPECT_EQ(index, 2);

  list.Delete(-1);
  list.Delete(3);
  list.Remove(one);
  EXPECT_EQ(list.GetCount(), 2);
  EXPECT_EQ(one.use_count(), 1);
  EXPECT_EQ(MessageOf([&] { list.GetObject(2); }), u"The list has no item 2"_s);
  EXPECT_THROW(list.Insert(3, u"x"_s), EException);
  list.Clear();
  EXPECT_EQ(two.use_count(), 1);
}

}  // namespace
}  // namespace Tarvo
