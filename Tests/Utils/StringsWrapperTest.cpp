// Lists of texts as scripts use them.
#include "Support.h"
#include "Utils/Objects/ClassTable.h"
#include "Utils/Objects/Strings.h"

namespace Tarvo {
namespace {

class TListOwner : public TObject {
 public:
  static void Describe(TClass<TListOwner, TObject>& c) {
    c.Property("Lines", &TListOwner::Lines);
    c.Method("GetCopy", &TListOwner::GetCopy);
    c.Method("Join", &TListOwner::Join).Parameters({"lines"});
  }
  TStringList GetCopy() const { return Lines; }
  QString Join(const TStringList& lines) const { return lines.Join(u"+"); }
  TStringList Lines;
};

TVariant Call(IDispatch& object, QStringView name, std::vector<TVariant> arguments = {}) {
  return object.Invoke(name, arguments);
}
void Put(IDispatch& object, QStringView name, std::vector<TVariant> arguments) {
  object.Put(name, arguments);
}

TEST(StringsWrapper, ReadsAndSetsItemsByIndexAndName) {
  const auto list = New<TStrings_Wrapper>(TStringList{u"a=1"_s});
  EXPECT_EQ(Call(*list, u"values", {u"A"_s}), TVariant(u"1"_s));
  Put(*list, u"Values", {u"b"_s, 2});
  Put(*list, u"Names", {0, u"zz"_s});
  EXPECT_EQ(Call(*list, u"Strings", {1}), TVariant(u"b=2"_s));
  EXPECT_EQ(Call(*list, {}, {1}), TVariant(u"b=2"_s));
  EXPECT_EQ(Call(*list, u"Names", {0}), TVariant(u"a"_s));
  Put(*list, {}, {0, u"c:3"_s});
  Put(*list, u"NameValueSeparator", {u":"_s});
  EXPECT_EQ(Call(*list, u"ValueFromIndex", {0}), TVariant(u"3"_s));
  EXPECT_EQ(Call(*list, u"IndexOfName", {u"c"_s}), TVariant(0));
  Put(*list, u"ValueFromIndex", {0, QString()});  // removes the line
  EXPECT_EQ(Call(*list, u"Count"), TVariant(1));
  EXPECT_EQ(MessageOf([&] { Call(*list, {}, {1}); }), u"List index out of bounds (1)"_s);
  EXPECT_EQ(MessageOf([&] { Call(*list, u"Delete", {-1}); }), u"List index out of bounds (-1)"_s);
}

TEST(StringsWrapper, WritesTheListInItsForms) {
  const auto list = New<TStrings_Wrapper>(TStringList{u"a b"_s, u"c'd"_s});
  Put(*list, u"LineBreak", {u";"_s});
  EXPECT_EQ(Call(*list, u"Text"), TVariant(u"a b;c'd;"_s));
  Put(*list, u"QuoteChar", {u"'"_s});
  Put(*list, u"Delimiter", {u"|"_s});
  EXPECT_EQ(Call(*list, u"DelimitedText"), TVariant(u"'a b'|'c''d'"_s));
  EXPECT_EQ(Call(*list, u"CommaText"), TVariant(u"\"a b\",c'd"_s));
  Put(*list, u"DelimitedText", {u"1|'2 ''3'"_s});
  EXPECT_EQ(Call(*list, u"Text"), TVariant(u"1;2 '3;"_s));
  EXPECT_EQ(TVariant(std::shared_ptr<IDispatch>(list)).ToText(), u"1\r\n2 '3\r\n"_s);
}

TEST(StringsWrapper, ChangesTheObjectThatHasTheList) {
  const auto owner = New<TListOwner>();
  const auto lines = Call(*owner, u"Lines").ToObject(), copy = Call(*owner, u"GetCopy").ToObject();
  Call(*lines, u"Add", {u"one"_s});
  Put(*owner, u"Lines", {0, u"two"_s});
  Call(*copy, u"Add", {u"three"_s});
  EXPECT_EQ(owner->Lines, TStringList{u"two"_s});
  EXPECT_EQ(Call(*owner, u"Lines", {0}), TVariant(u"two"_s));
  EXPECT_EQ(Call(*owner, u"Join", {lines}), TVariant(u"two"_s));
  Put(*owner, u"Lines", {copy});
  EXPECT_EQ(owner->Lines, TStringList{u"three"_s});
}

}  // namespace
}  // namespace Tarvo
