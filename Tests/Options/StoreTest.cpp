// The option files, section by section.
#include "OptionFiles.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;

class OptionsStore : public TOptionsTest {};

TEST_F(OptionsStore, KeepsTextsAsTheyAre) {
  const QString texts[] = {u"a\r\nb"_s, u"a\nb\rc\n\r"_s, u"x\r\n[Other]\nKey=1"_s, u"ä=\"b\""_s, u"  a \t"_s,
                           u" "_s,      u"{[]}"_s,        u"{[]} a{[]}"_s};
  for (const QString& text : texts) {
    {
      TKQOptionsStore store(TKQOptionType::ktUser);
      store.SetKey(u"S"_s);
      store.WriteString(u"Text"_s, text);
    }  // saves
    Restart();
    TKQOptionsStore store(TKQOptionType::ktUser);
    store.SetKey(u"s"_s);
    EXPECT_EQ(store.ReadString(u"TEXT"_s, {}), text);
    EXPECT_THAT(store.GetSectionNames(), ElementsAre(u"S"_s));
    EXPECT_THAT(store.ReadCurrentSectionNames(), ElementsAre(u"Text"_s));
  }
  SetUserFile(u"[S]\r\nText=a{[CrLf]}b\r\n"_s);
  Restart();
  TKQOptionsStore store(TKQOptionType::ktUser);
  store.SetKey(u"S"_s);
  EXPECT_EQ(store.ReadString(u"Text"_s, {}), u"a\r\nb"_s);
}

TEST_F(OptionsStore, WalksThroughSections) {
  TKQOptionsStore store(TKQOptionType::ktMachine);
  const QString noKey = u"Key Name not set!"_s;
  EXPECT_EQ(MessageOf([&] { store.ReadBool(u"A"_s, false); }), noKey);
  EXPECT_EQ(MessageOf([&] { store.WriteInteger({}, 1); }), noKey);

  store.PushKey(u"S"_s);
  store.WriteInteger(u"A"_s, 1);
  store.PushKey(u"Below"_s);
  store.WriteInteger(u"A"_s, 2);
  store.WriteInteger({}, 3);
  store.PopKey();
  EXPECT_EQ(store.ReadInteger(u"A"_s, 0), 1);
  store.PopKey();
  EXPECT_EQ(MessageOf([&] { store.ValueExists(u"A"_s); }), noKey);
  EXPECT_TRUE(store.HasKey(u"S_BELOW"_s));
  store.Commit();
  EXPECT_EQ(GetFile(store.GetFilename()), u"[S]\r\nA=1\r\n\r\n[S_Below]\r\nA=2\r\n\r\n"_s);

  store.SetKey(u"S"_s, true);
  EXPECT_EQ(store.ReadInteger(u"A"_s, 5), 5);
}

TEST_F(OptionsStore, ReadsWhatItWrites) {
  const TDateTime moment = {45000.5};
  TKQOptionsStore store(TKQOptionType::ktUser);
  store.SetKey(u"S"_s);
  store.WriteBool(u"Bool"_s, true);
  store.WriteFloat(u"Float"_s, 1.5);
  store.WriteDate(u"Date"_s, {45000});
  store.WriteTime(u"Time"_s, {0.5});
  store.WriteDateTime(u"DateTime"_s, moment);
  EXPECT_TRUE(store.ReadBool(u"Bool"_s, false));
  EXPECT_EQ(store.ReadFloat(u"Float"_s, 0), 1.5);
  EXPECT_EQ(store.ReadDate(u"Date"_s, {}), TDateTime{45000});
  EXPECT_EQ(store.ReadTime(u"Time"_s, {}), TDateTime{0.5});
  EXPECT_EQ(store.ReadDateTime(u"DateTime"_s, {}), moment);
  EXPECT_EQ(store.ReadDateTime(u"Bool"_s, moment), moment);
}

// Only its own changes go into what the file holds by then, and a file that they leave as it is stays
// untouched.
TEST_F(OptionsStore, KeepsWhatOthersHaveSaved) {
  SetUserFile(u"[S]\r\nA=1\r\nB=1\r\n"_s);
  TKQOptionsStore store(TKQOptionType::ktUser);
  store.SetKey(u"S"_s);
  store.WriteInteger(u"A"_s, 2);

  SetUserFile(u"[S]\r\nA=1\r\nB=3\r\n\r\n[T]\r\nC=1\r\n\r\n"_s);
  store.Commit();
  EXPECT_EQ(GetUserFile(), u"[S]\r\nA=2\r\nB=3\r\n\r\n[T]\r\nC=1\r\n\r\n"_s);
  EXPECT_EQ(store.ReadInteger(u"B"_s, 0), 3);

  const QString unchanged = u"; mine\r\n[S]\r\nA=2"_s;
  SetUserFile(unchanged);
  store.WriteInteger(u"A"_s, 2);
  store.Commit();
  EXPECT_EQ(GetUserFile(), unchanged);
}

// Also around the options of a group that is written anew.
TEST_F(OptionsStore, KeepsCommentsInTheirPlaces) {
  const QString text =
      u"; all\r\n\r\n[S]\r\n; one\r\nA=1\r\n# B=2\r\n  B = 3\r\nmine\r\nOld=4\r\n\r\n"
      "; two\r\n[T]\r\n;C=1\r\nC=1\r\n"
      "[U]\r\nD=1\r\n\r\n[V]\r\nE=1\r\n;end\r\n"_s;
  SetUserFile(text);
  {
    TKQOptionsStore store(TKQOptionType::ktUser);
    store.SetKey(u"s"_s, true);
    store.WriteInteger(u"b"_s, 3);
    store.WriteInteger(u"New"_s, 5);
    store.WriteInteger(u"A"_s, 2);
    store.SetKey(u"T"_s, true);
    store.SetKey(u"U"_s, true);
    store.SetKey(u"W"_s);
    store.WriteInteger(u"F"_s, 1);
  }
  const QString saved = QString(text)
                            .replace(u"A=1"_s, u"A=2"_s)
                            .replace(u"Old=4"_s, u"New=5"_s)
                            .replace(u"\r\nC=1\r\n[U]\r\nD=1\r\n"_s, u""_s) +
                        u"\r\n[W]\r\nF=1\r\n\r\n"_s;
  EXPECT_EQ(GetUserFile(), saved);
}

}  // namespace
}  // namespace Tarvo
