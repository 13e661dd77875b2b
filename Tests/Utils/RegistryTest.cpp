// The registry and its one-call functions.
#include <thread>

#include "Support.h"
#include "Utils/ForHosts/MiniReg.h"

namespace Tarvo {
namespace {

using Platform::TRegistryKey;
using Platform::TRegistryView;

constexpr TRegistryRoot User = TRegistryRoot::CurrentUser;
constexpr TRegistryRoot Machine = TRegistryRoot::LocalMachine;

TEST(Registry, KeepsTypedValues) {
  QString text = u"before"_s;
  EXPECT_FALSE(RegGetString(User, u"Software\\Types\\Text"_s, text));
  EXPECT_EQ(text, u"before"_s);
  EXPECT_TRUE(RegSetString(User, u"Software\\Types\\Größe"_s, u"ä😀"_s));
  EXPECT_TRUE(RegGetString(User, u"SOFTWARE\\types\\GRÖßE"_s, text));
  EXPECT_EQ(text, u"ä😀"_s);

  const QString items = u"one\0two"_s, itemsAsRead = u"one\0two\0"_s;
  EXPECT_TRUE(RegSetMultiString(User, u"Software\\Types\\Items"_s, items));
  EXPECT_TRUE(RegGetMultiString(User, u"Software\\Types\\Items"_s, text));
  EXPECT_EQ(text, itemsAsRead);
  EXPECT_TRUE(RegSetExpandString(User, u"Software\\Types\\Path"_s, u"%HOME%"_s));
  EXPECT_TRUE(RegGetExpandString(User, u"Software\\Types\\Path"_s, text));
  EXPECT_EQ(text, u"%HOME%"_s);
  EXPECT_FALSE(RegGetString(User, u"Software\\Types\\Path"_s, text));
  EXPECT_TRUE(RegSetString(User, u"Software\\Types\\Cut"_s, items));
  EXPECT_TRUE(RegGetString(User, u"Software\\Types\\Cut"_s, text));
  EXPECT_EQ(text, u"one"_s);
  quint32 number = 0, type = 0;
  EXPECT_TRUE(RegSetDWORD(User, u"Software\\Types\\"_s, 0xFFFFFFFE));
  EXPECT_TRUE(RegGetDWORD(User, u"Software\\Types\\"_s, number));
  EXPECT_EQ(number, 0xFFFFFFFE);
  EXPECT_TRUE(RegGetValueType(User, u"Software\\Types\\Path"_s, type));
  EXPECT_EQ(type, 2u);
  EXPECT_FALSE(RegGetValueType(User, u"Software\\Types\\None"_s, type));
  EXPECT_EQ(type, 0u);

  EXPECT_TRUE(RegSetString(User, u"Software\\Types\\größe"_s, {}));  // keeps its place and its name
  EXPECT_TRUE(RegEnumValues(User, u"Software\\Types"_s, text));
  EXPECT_EQ(text, u"Größe\r\nItems\r\nPath\r\nCut\r\n"_s);
  EXPECT_FALSE(RegSetString(User, u"NoBackslash"_s, u"x"_s));
  EXPECT_FALSE(RegSetString(TRegistryRoot(0), u"Software\\x"_s, u"x"_s));
}

TEST(Registry, IsATreeOfKeys) {
  QString list;
  EXPECT_FALSE(RegKeyExists(Machine, u"Tree\\"_s));
  EXPECT_TRUE(RegSetDWORD(Machine, u"Tree\\b\\c\\Value"_s, 1));
  EXPECT_TRUE(RegSetDWORD(Machine, u"Tree\\A\\Value"_s, 1));
  EXPECT_TRUE(RegKeyExists(Machine, u"tree\\B\\"_s));
  EXPECT_TRUE(RegKeyExists(Machine, u"Tree\\none"_s));
  EXPECT_FALSE(RegKeyExists(Machine, u"Tree\\none\\"_s));
  EXPECT_TRUE(RegEnumKeys(Machine, u"\\Tree"_s, list));
  EXPECT_EQ(list, u"A\r\nb"_s);
  EXPECT_TRUE(RegEnumKeys(Machine, u"Tree\\A"_s, list));
  EXPECT_EQ(list, QString());

  EXPECT_FALSE(RegDelKey(Machine, u"Tree\\b"_s));  // it has a sub-key
  EXPECT_TRUE(RegDelKey(Machine, u"Tree\\b\\c"_s));
  EXPECT_FALSE(RegValueExists(Machine, u"Tree\\b\\c\\Value"_s));
  EXPECT_TRUE(RegDelKey(Machine, u"Tree\\b"_s));
  EXPECT_FALSE(RegDelKey(Machine, u"Tree\\b"_s));
  EXPECT_TRUE(RegDelValue(Machine, u"Tree\\A\\VALUE"_s));
  EXPECT_FALSE(RegDelValue(Machine, u"Tree\\A\\Value"_s));
}

TEST(Registry, HasViewsForBothKindsOfPrograms) {
  const auto set = [](const QString& path, TRegistryView view, const QByteArray& data) {
    auto key = TRegistryKey::Open(Machine, path, TRegistryKey::TAccess::Create, view);
    return key && key->SetValue(u"Kind"_s, {TRegistryType::Binary, data});
  };
  const auto get = [](TRegistryRoot root, const QString& path, TRegistryView view) {
    const auto key = TRegistryKey::Open(root, path, TRegistryKey::TAccess::Read, view);
    return key && key->GetValue(u"Kind"_s) ? key->GetValue(u"Kind"_s)->Data : QByteArray();
  };
  EXPECT_TRUE(set(u"Software\\View"_s, TRegistryView::Bits64, "64"));
  EXPECT_TRUE(set(u"Software\\View"_s, TRegistryView::Bits32, "32"));
  EXPECT_EQ(get(Machine, u"SOFTWARE\\View"_s, TRegistryView::Bits64), "64");
  EXPECT_EQ(get(Machine, u"SOFTWARE\\View"_s, TRegistryView::Bits32), "32");
  EXPECT_EQ(get(Machine, u"Software\\Wow6432Node\\View"_s, TRegistryView::Bits64), "32");
  EXPECT_TRUE(set(u"Software\\Classes\\.txt"_s, TRegistryView::Bits32, "both"));
  EXPECT_EQ(get(TRegistryRoot::ClassesRoot, u".txt"_s, TRegistryView::Bits64), "both");
}

TEST(Registry, IsSharedByThreads) {
  {
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 4; ++thread)
      threads.emplace_back([thread] {
        for (int i = 0; i < 10; ++i)
          EXPECT_TRUE(RegSetDWORD(User, Format(u"Threads\\%d\\%d", thread, i), quint32(i)));
      });
  }
  QString list;
  for (int thread = 0; thread < 4; ++thread) {
    EXPECT_TRUE(RegEnumValues(User, Format(u"Threads\\%d", thread), list));
    EXPECT_EQ(list.count(u'\n'), 9);
  }
}

}  // namespace
}  // namespace Tarvo
