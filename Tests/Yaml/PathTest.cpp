#include "Support.h"
#include "Yaml/YAML.h"

namespace Tarvo::Yaml {
namespace {

// The matches, as compact JSON.
QString Find(const QString& text, const QString& path) {
  TYAMLEmitOptions options;
  options.SetPrettyPrint(false);
  return TYAML::WriteToJSONString(*TYAML::LoadFromString(text)->Query(path), options);
}

struct TCase {
  QString Path, Expected;
};

TEST(YamlPath, FindsMembersAndItems) {
  const QString text = u"{a: {b: 1, 'x y': 2}, list: [p, q, r], name: 3, deep: [{name: {name: 4}}]}"_s;
  const TCase cases[] = {{u"$.a.b"_s, u"[1]"_s},
                         {u" $.a.x y"_s, u"[2]"_s},
                         {u"$['a'][\"b\"]"_s, u"[1]"_s},
                         {u"$.a.c"_s, u"[]"_s},
                         {u"$.a.*"_s, u"[1,2]"_s},
                         {u"$.a['*']"_s, u"[1,2]"_s},
                         {u"$.list[1]"_s, u"[\"q\"]"_s},
                         {u"$.list[0, 2,0]"_s, u"[\"p\",\"r\",\"p\"]"_s},
                         {u"$.list[1:]"_s, u"[\"q\",\"r\"]"_s},
                         {u"$.list[-1:]"_s, u"[\"r\"]"_s},
                         {u"$.list[0:-1]"_s, u"[\"p\",\"q\",\"r\"]"_s},
                         {u"$.list[2:1]"_s, u"[\"r\"]"_s},
                         {u"$.list[::2]"_s, u"[\"p\",\"r\"]"_s},
                         {u"$.list[4294967296]"_s, u"[]"_s},
                         {u"$..name"_s, u"[3,{\"name\":4}]"_s},
                         {u"$..*"_s, u"[]"_s},
                         {QString(), u"[]"_s}};
  for (const auto& [path, expected] : cases) EXPECT_EQ(Find(text, path), expected) << path.toStdString();

  const auto document = TYAML::LoadFromString(text);
  std::shared_ptr<TYAMLValue> match;
  EXPECT_TRUE(document->AsMapping()->GetObj(u"a"_s)->QuerySingle(u"$.*"_s, match));
  EXPECT_EQ(match->AsInteger(), 1);
  EXPECT_FALSE(document->QuerySingle(u"$.none"_s, match));
  EXPECT_TRUE(match->IsNull());
  EXPECT_EQ(document->Query(u"$"_s)->GetItem(0), document->GetRoot());
}

TEST(YamlPath, Filters) {
  const QString people =
      u"[{name: Ann, age: 31}, {name: Bob, age: 30}, {name: Cy, age: \"40\"}, {name: Di, age: \"100\"}]"_s;
  EXPECT_EQ(Find(people, u"$[?(@.age > 30)].name"_s), u"[\"Ann\",\"Cy\"]"_s);

  const QString values =
      u"[{v: 5}, {v: '5'}, {v: 5.0}, {v: -1}, {v: [1, 2, 3, 4]}, {v: ''}, {v: abc, w: true}, {w: 5}]"_s;
  const TCase cases[] = {{u"@.v == 5"_s, u"0 1 2"_s},
                         {u"@.v == 5.0"_s, u"0 1 2"_s},
                         {u"@.v == -1"_s, u"3"_s},
                         {u"@.v size 4"_s, u"4"_s},
                         {u"@.v contains 'b'"_s, u"6"_s},
                         {u"@.v empty"_s, u"5 7"_s},
                         {u"@.v"_s, u"0 1 2 3 4 6"_s},
                         {u"!@.v && @.w"_s, u"7"_s},
                         {u"(@.v < 0 || @.w == true)&&!(@.v == abc)"_s, u"3 4 5 7"_s},
                         {u"@.v == $.none"_s, u"4 5 7"_s},
                         {u"@.v in x"_s, QString()}};
  const auto list = TYAML::LoadFromString(values)->AsSequence();
  for (const auto& [filter, expected] : cases) {
    QStringList found;
    const auto matches = list->Query(u"$[?("_s + filter + u")]"_s);
    for (const auto& match : matches->GetItems())
      found += QString::number(std::ranges::find(list->GetItems(), match) - list->GetItems().begin());
    EXPECT_EQ(found.join(u' '), expected) << filter.toStdString();
  }
  EXPECT_EQ(Find(u"[9007199254740993, 18446744073709551615]"_s, u"$[?(@ > 9007199254740992)]"_s),
            u"[9007199254740993,18446744073709551615]"_s);
  EXPECT_EQ(MessageOf([&] { list->Query(u"$[?(@.v size 'x')]"_s); }), u"Value is not an integer"_s);
}

TEST(YamlPath, RefusesWhatItCannotRead) {
  const TCase cases[] = {{u"  "_s, u"A YAML path must start with a root ($) operator."_s},
                         {u"$$"_s, u"Multiple root operators ($) in YAML path."_s},
                         {u"$a"_s, u"Operator in YAML path must start with dot (.) or bracket ([)."_s},
                         {u"$.a "_s, QString()},
                         {u"$."_s, u"Child operator in YAML path is missing a member name."_s},
                         {u"$['']"_s, u"Child operator in YAML path is missing a member name."_s},
                         {u"$['a\"]"_s, u"Quote mismatch in YAML path."_s},
                         {u"$['a"_s, u"Missing end quote in YAML path."_s},
                         {u"$[1"_s, u"Invalid text between brackets in YAML path."_s},
                         {u"$[*"_s, u"Missing close bracket (]) in YAML path."_s},
                         {u"$[-1]"_s, u"Negative array index in YAML path not allowed."_s},
                         {u"$[1,x]"_s, u"Invalid index in YAML path."_s},
                         {u"$[1:x]"_s, u"Invalid slice end value in YAML path."_s},
                         {u"$[1:2:x]"_s, u"Invalid slice step value in YAML path."_s},
                         {u"$[1:2:3:4]"_s, u"Too many slice arguments in YAML path."_s},
                         {u"$[?@.a]"_s, u"Invalid filter expression in YAML path."_s},
                         {u"$[?(@.a"_s, u"Missing closing parenthesis in filter expression."_s},
                         {u"$[?(@.a == 1]"_s, u"Missing closing parenthesis in filter expression."_s},
                         {u"$[?(@.a == 1e)]"_s, u"Invalid operand in filter expression."_s},
                         {u"$[?(@.a ~ 1)]"_s, u"Invalid filter operator in YAML path."_s},
                         {u"$[?("_s + u"("_s.repeated(1001), u"Maximum nesting depth exceeded"_s}};
  const auto document = TYAML::CreateMapping();
  for (const auto& [path, message] : cases)
    EXPECT_EQ(MessageOf([&] { document->Query(path); }), message) << path.toStdString();
}

}  // namespace
}  // namespace Tarvo::Yaml
