// What documents are read as, and what is refused.
#include <QBuffer>
#include <QTemporaryDir>

#include "Support.h"
#include "Utils/Enums.h"
#include "Utils/ReplaceFile.h"
#include "Yaml/Reading/InputReader.h"
#include "Yaml/YAML.h"

namespace Tarvo::Yaml {
namespace {

struct TCase {
  QString Text, Expected;
};

QString ToJSON(const TYAMLDocument& document) {
  TYAMLEmitOptions options;
  options.SetPrettyPrint(false);
  return TYAML::WriteToJSONString(*document.GetRoot(), options);
}

QString ReadAsJSON(const QString& text) { return ToJSON(*TYAML::LoadFromString(text)); }

TYAMLParserOptions JSONMode() {
  TYAMLParserOptions options;
  options.SetJSONMode(true);
  return options;
}

void ExpectErrors(std::initializer_list<TCase> cases, const TYAMLParserOptions& options = {}) {
  for (const auto& [text, expected] : cases)
    EXPECT_EQ(MessageOf([&] { TYAML::LoadFromString(text, options); }), expected) << text.toStdString();
}

void ExpectPlaces(IInputReader& reader) {  // of the text "a CR LF b CR c"
  EXPECT_EQ(reader.Peek(0), u'a');
  EXPECT_EQ(reader.Skip(3), u'\n');
  EXPECT_EQ(reader.Previous(), u'\n');
  reader.SavePosition();
  reader.Skip(2);
  EXPECT_EQ(reader.Current(), u'c');
  EXPECT_EQ(reader.Position(), 6);
  EXPECT_EQ(reader.Line(), 3);
  EXPECT_EQ(reader.Column(), 1);
  EXPECT_EQ(reader.Peek(), u'\0');
  reader.Read();
  EXPECT_TRUE(reader.IsAtEnd());
  reader.RestorePosition();
  EXPECT_EQ(reader.Current(), u'b');
  EXPECT_EQ(reader.Line(), 2);
  EXPECT_EQ(MessageOf([&] { reader.RestorePosition(); }), u"No saved position"_s);
  EXPECT_EQ(MessageOf([&] { reader.Skip(-1); }), u"Input reader cannot read backwards"_s);
}

TEST(YamlReaders, KnowTheirPlace) {
  TStringInputReader text(u"a\r\nb\rc"_s);
  ExpectPlaces(text);
  QBuffer buffer;
  buffer.setData("a\r\nb\rc");
  buffer.open(QIODevice::ReadOnly);
  TStreamInputReader stream(buffer);
  ExpectPlaces(stream);
  stream.SavePosition();
  EXPECT_EQ(MessageOf([&] { stream.SavePosition(); }), u"Nested save detected - not supported"_s);
  EXPECT_EQ(TStringInputReader(QString()).Line(), -1);
}

TEST(YamlReading, KeepsPlainTextsWhole) {
  const TCase cases[] = {{u"Hello, world"_s, u"\"Hello, world\""_s},
                         {u"50%"_s, u"\"50%\""_s},
                         {u"..."_s, u"\"...\""_s},
                         {u"12:30"_s, u"\"12:30\""_s},
                         {u"http://h/p#x # comment"_s, u"\"http://h/p#x\""_s},
                         {u"b: c"_s, u"\"b: c\""_s},
                         {u"12abc"_s, u"\"12abc\""_s},
                         {u"-v"_s, u"\"-v\""_s},
                         {u"5GB"_s, u"\"5GB\""_s},
                         {u"2024_report"_s, u"\"2024_report\""_s},
                         {u"192.168.1.1"_s, u"\"192.168.1.1\""_s},
                         {u"%x"_s, u"\"%x\""_s},
                         {u"\"\xFEFFx\""_s, u"\"\xFEFFx\""_s},
                         {u"1_000"_s, u"1000"_s}};
  for (const auto& [text, expected] : cases)
    EXPECT_EQ(ReadAsJSON(u"a: "_s + text + u'\n'), u"{\"a\":"_s + expected + u'}');
  EXPECT_EQ(ReadAsJSON(u"a:b"_s), u"\"a:b\""_s);
  EXPECT_EQ(ReadAsJSON(u"\xFEFF"_s + u"a: 1\nb: 2"_s), u"{\"a\":1,\"b\":2}"_s);  // a byte-order mark
  EXPECT_EQ(ReadAsJSON(u"[a:b, http://x, k: v w]"_s), u"[\"a:b\",\"http://x\",{\"k\":\"v w\"}]"_s);
}

TEST(YamlReading, FollowsColumns) {
  const TCase cases[] = {
      // A sequence may begin in the column of its key; a value on a later line is deeper, else null.
      {u"a:\n- x\n- y\nb:\nc:\n  - z"_s, u"{\"a\":[\"x\",\"y\"],\"b\":null,\"c\":[\"z\"]}"_s},
      {u"- k: 1\n  l:\n    m: 2\n-\n- - a\n  - b"_s, u"[{\"k\":1,\"l\":{\"m\":2}},null,[\"a\",\"b\"]]"_s},
      // Blank lines, comments and brackets know no indentation.
      {u"a:\n      # deep\n\n  b: [1,\n2\n]\n# none\n\n  c: {x: 1,\n\ty: 2}"_s,
       u"{\"a\":{\"b\":[1,2],\"c\":{\"x\":1,\"y\":2}}}"_s},
      {u"\"a\":1"_s, u"{\"a\":1}"_s},
      {u"? long key\n: value\n? other\nshort: 1"_s, u"{\"long key\":\"value\",\"other\":null,\"short\":1}"_s},
      {u"? A\n? a\n? b\n: 1"_s, u"{\"A\":null,\"a\":null,\"b\":1}"_s},
      {u"- &a:\n  b: 1"_s, u"[{\"~\":null,\"b\":1}]"_s},  // the anchor of a key that is null
      {u"a: !!str\nb: &x\nc: *x"_s, u"{\"a\":\"\",\"b\":null,\"c\":null}"_s},
      {u"a: 1\r\nb:\r\n  c: 2\r\n"_s, u"{\"a\":1,\"b\":{\"c\":2}}"_s},
      {u"a: 1\rb:\r  c: 2\r"_s, u"{\"a\":1,\"b\":{\"c\":2}}"_s}};
  for (const auto& [text, expected] : cases) EXPECT_EQ(ReadAsJSON(text), expected) << text.toStdString();
}

TEST(YamlReading, FoldsTextsOverSeveralLines) {
  const TCase cases[] = {
      {u"a: one\n  two\n\n  three\nb: 1"_s, u"{\"a\":\"one two\\nthree\",\"b\":1}"_s},
      {u"\"one \n  two\\\n  \\ three\n\n four\\t\n five\""_s, u"\"one two three\\nfour\\t five\""_s},
      {u"'it''s\n\n\n  \\n'"_s, u"\"it's\\n\\n\\\\n\""_s},
      {u"a: |\n  x\n   y\n\n  z\n\n\nb: 1"_s, u"{\"a\":\"x\\n y\\n\\nz\\n\",\"b\":1}"_s},
      {u"a: >\n  x\n  y\n\n  z\n    code\n  end\n"_s, u"{\"a\":\"x y\\nz\\n  code\\nend\\n\"}"_s},
      {u"- |+ # comment\n x\n\n\n- |-\n\n y\n\n- >2\n    z\n"_s, u"[\"x\\n\\n\\n\",\"\\ny\",\"  z\\n\"]"_s},
      {u"- |\r\n  x\r\n  y\r\n- |\n z"_s, u"[\"x\\ny\\n\",\"z\"]"_s},  // as the file ends
      {u"a: |\nb: 1"_s, u"{\"a\":\"\",\"b\":1}"_s}};
  for (const auto& [text, expected] : cases) EXPECT_EQ(ReadAsJSON(text), expected) << text.toStdString();
}

TEST(YamlReading, DecodesEscapes) {
  EXPECT_EQ(TYAML::LoadFromString(u"\"\\x41\\u00e9\\U0001F600\\U00110000\\0\\e\\_\\N\\L\\P\\/\\\\\""_s)
                ->GetRoot()
                ->AsString(),
            u"A\xE9\xD83D\xDE00?"_s + QChar(0) + u"\x1B\xA0\x85\x2028\x2029/\\"_s);
  ExpectErrors(
      {{u"\"\\q\""_s, u"Invalid escape sequence: \\q at line 1, column 3"_s},
       {u"\"\\x4g\""_s, u"Invalid hex escape sequence: \\x requires 2 hex digits at line 1, column 5"_s},
       {u"\"\\u00\""_s, u"Invalid Unicode escape sequence: \\u requires 4 hex digits at line 1, column 6"_s},
       {u"a: \"b"_s, u"Unterminated quoted string at line 1, column 6"_s}});
}

TEST(YamlReading, KnowsTypes) {
  const auto typeOf = [](const QString& text) {
    return EnumName(TYAML::LoadFromString(text)->GetRoot()->GetValueType());
  };
  const std::pair<QString, QStringList> types[] = {
      {u"vtNull"_s, {u"~"_s, u"null"_s, u"Null"_s, u""_s}},
      {u"vtBoolean"_s,
       {u"true"_s, u"False"_s, u"yes"_s, u"Yes"_s, u"NO"_s, u"nO"_s, u"ON"_s, u"off"_s, u"OFf"_s}},
      {u"vtInteger"_s, {u"+12"_s, u"007"_s, u"-0"_s, u"0x1F"_s, u"0o17"_s, u"0b102"_s, u"1_000"_s}},
      {u"vtFloat"_s, {u"1.5"_s, u"1e5"_s, u"-2.5E-3"_s, u".inf"_s, u"-.INF"_s, u".NaN"_s}},
      {u"vtTimestamp"_s,
       {u"2001-12-14"_s, u"2001-12-14 21:59"_s, u"2001-12-14T21:59:43.10-05:00"_s,
        u"2001-12-14T21:59:43Z"_s}},
      {u"vtString"_s,
       {u"NULL"_s, u"No"_s, u"TRUE"_s, u"yES"_s, u".5"_s, u"5."_s, u"0xyz"_s, u"1e"_s, u".nanx"_s,
        u"2001-12-14t21:59"_s, u"0099-01-01"_s, u"2001-13-01"_s, u"'12'"_s, u"\"true\""_s}}};
  for (const auto& [type, texts] : types)
    for (const QString& text : texts) EXPECT_EQ(typeOf(text), type) << text.toStdString();
}

TEST(YamlReading, SharesAndMerges) {
  EXPECT_EQ(ReadAsJSON(u"base: &b {x: 1, y: true}\nuse:\n  <<: *b\n  x: 2"_s),
            u"{\"base\":{\"x\":1,\"y\":true},\"use\":{\"x\":2,\"y\":true}}"_s);
  EXPECT_EQ(ReadAsJSON(u"a: &a {x: 1}\nb: &b {x: 2, y: 3}\nuse:\n  <<: [*a, *b]"_s),
            u"{\"a\":{\"x\":1},\"b\":{\"x\":2,\"y\":3},\"use\":{\"x\":1,\"y\":3}}"_s);
  EXPECT_EQ(ReadAsJSON(u"a: {<<: 1}\n'<<': 2\nb:\n  <<: [1]\n  c: 3"_s),
            u"{\"a\":{\"<<\":1},\"<<\":2,\"b\":{\"c\":3}}"_s);
  const auto list = TYAML::LoadFromString(u"[&a [1], *a]"_s)->AsSequence();
  EXPECT_EQ(list->GetItem(0), list->GetItem(1));

  TYAMLParserOptions strict;
  strict.SetDuplicateKeyBehavior(TYAMLDuplicateKeyBehavior::dkError);
  const QString merged = u"b: &b {x: 1}\nu:\n  <<: *b\n  <<: *b\n  x: 2"_s;
  EXPECT_EQ(TYAML::LoadFromString(merged, strict)->AsMapping()->GetObj(u"u"_s)->GetObjectInt(u"x"_s), 2);
  ExpectErrors({{u"a: 1\nb: 2\na: 3"_s, u"duplicated mapping key : \"a\" at line 3, column 1"_s},
                {u"? a\n: 1\na: 3"_s, u"duplicated mapping key : \"a\" at line 3, column 1"_s}},
               strict);
  EXPECT_EQ(ReadAsJSON(u"a: 1\nb: 2\na: 3"_s), u"{\"a\":3,\"b\":2}"_s);
}

TEST(YamlReading, AppliesTags) {
  const auto document = TYAML::LoadFromString(
      u"%TAG !e! tag:example,2000:\n---\na: !!str 12\nb: &x !!int \"12\"\nc: !!set {p: 1, q: 2}\nd: !e!foo x"_s);
  EXPECT_EQ(ToJSON(*document), u"{\"a\":\"12\",\"b\":12,\"c\":[\"p\",\"q\"],\"d\":\"x\"}"_s);
  const auto tag = document->AsMapping()->GetValue(u"d")->GetTagInfo();
  EXPECT_EQ(tag->ToString(), u"!e!foo"_s);
  EXPECT_EQ(tag->GetResolvedTag(), u"tag:example,2000:foo"_s);
}

TEST(YamlReading, TakesManyTagDirectives) {
  QString text;
  for (int i = 0; i < 50000; ++i) text += Format(u"%%TAG !e%d! tag:%d,\n", i, i);
  const auto document = TYAML::LoadFromString(text + u"%TAG !e7! tag:x,\n---\na: !e7!b 1"_s);
  EXPECT_EQ(document->AsMapping()->GetValue(u"a")->GetTagInfo()->GetResolvedTag(), u"tag:x,b"_s);
}

TEST(YamlReading, RefusesWhatItWouldLose) {
  ExpectErrors(
      {{u"a: 1\nb"_s, u"Unexpected token in value context : Value at line 2, column 1"_s},
       {u"a:\n    b: 1\n  c: 2"_s, u"Unexpected token in value context : Value at line 3, column 3"_s},
       {u"a: 1\n- b"_s, u"Unexpected token in value context : SequenceItem at line 2, column 1"_s},
       {u"a: b\n  c: d"_s, u"Unexpected token in value context : Colon at line 2, column 4"_s},
       {u"name\nother: 1"_s, u"Missing colon after key \"name\" at line 1, column 1"_s},
       {u"[1] x"_s, u"Unexpected text after closing bracket at line 1, column 5"_s},
       {u"[1]]"_s, u"Unexpected closing bracket \"]\" - no matching opening bracket at line 1, column 4"_s},
       {u"{a: 1}\n- b"_s, u"Unexpected token after closing brace: SequenceItem at line 2, column 1"_s},
       {u"[1, 2"_s, u"Unexpected end of file in flow sequence (missing \"]\") at line 1, column 6"_s},
       {u"{a: 1"_s, u"Expected \",\" or \"}\" in flow mapping at line 1, column 6"_s},
       {u"{a b}"_s, u"Expected Colon but got RBrace at line 1, column 5"_s},
       {u"a:\n\tb: 1"_s, u"Tabs are not allowed for indentation in YAML at line 2, column 1"_s},
       {u"a: *b"_s, u"Undefined alias \"b\" at line 1, column 4"_s},
       {u"- &a 1\n- &a 2"_s, u"Anchor \"a\" already defined at line 2, column 7"_s},
       {u"!!set x"_s, u"Cannot apply !!set tag to scalar value at line 1, column 8"_s},
       {u"!!str [x]"_s, u"Expected scalar value at line 1, column 10"_s},
       {u"!!int x"_s, u"Unexpected parsing error at line 1, column 7"_s},
       {u"? \n  a\n: b"_s,
        u"complex keys in non flow format are not currently supported at line 2, column 3"_s},
       {u"? a: b\n? c\n: d"_s,
        u"complex keys in non flow format are not currently supported at line 3, column 1"_s},
       {u"a: @b"_s, u"Invalid characters in unquoted string: \"@b\" at line 1, column 4"_s},
       {u"a: $(A)"_s, u"Invalid characters in unquoted string: \"$(A)\" at line 1, column 4"_s},
       {u"%YAML 1.2\n%YAML 1.2\n---"_s,
        u"Multiple YAML directives are not allowed in the same document at line 2, column 1"_s},
       {u"%YAML 2.0\n---"_s,
        u"Unsupported YAML version 2.0 - major version 2 not supported at line 1, column 1"_s},
       {u"%YAML 1.0\n---"_s, u"Incompatible YAML version 1.0 at line 1, column 1"_s},
       {u"%YAML 1.3\n---"_s, QString()},
       {u"%A%: 1\nb: 2"_s, u"No \"---\" follows the directive %A%: 1 at line 1, column 1"_s},
       {u"%TAG e x\n---"_s, u"TAG handle must start with \"!\" at line 1, column 1"_s}});
}

TEST(YamlReading, RefusesInJSONModeWhatJSONDoesNotHave) {
  ExpectErrors(
      {{u"[1,2,]"_s, u"Missing array element: trailing comma is not allowed in JSON at line 1, column 6"_s},
       {u"[1,,2]"_s,
        u"Missing array element: consecutive commas are not allowed in JSON at line 1, column 4"_s},
       {u"[,1]"_s, u"Missing array element: array cannot start with comma in JSON at line 1, column 2"_s},
       {u"[\"a\": 1]"_s,
        u"Invalid syntax: object key-value pairs are not allowed in JSON arrays at line 1, column 2"_s},
       {u"[1\n2]"_s, u"Expected \",\" or \"]\" in flow sequence at line 2, column 1"_s},
       {u"[1 \"a\"]"_s, u"Missing comma or quote before this quote in JSON at line 1, column 4"_s},
       {u"{a: 1}"_s, u"Object keys must be quoted strings in JSON at line 1, column 2"_s},
       {u"['a']"_s, u"Single-quoted strings are not valid in JSON at line 1, column 2"_s},
       {u"[\"a\nb\"]"_s,
        u"Literal line breaks are not allowed in JSON strings. Use \\n for newlines. at line 1, column 4"_s},
       {u"[\"\\x41\"]"_s, u"Invalid escape sequence in JSON: \\x is not supported at line 1, column 4"_s},
       {u"[012]"_s, u"Numbers with leading zeros are not valid in JSON at line 1, column 3"_s},
       {u"[.5]"_s, u"Decimal numbers must have a leading digit before the dot in JSON at line 1, column 2"_s},
       {u"[1e]"_s,
        u"Invalid number format in JSON: exponent must have at least one digit after e/E at line 1, column 4"_s},
       {u"[0x1F]"_s,
        u"Invalid number format in JSON: \"0x1F\". JSON does not support hex, octal, or binary number "
        u"literals. at line 1, column 2"_s},
       {u"[yes]"_s,
        u"Invalid literal value in JSON: \"yes\". JSON only supports true, false, null, numbers, and quoted "
        u"strings. at line 1, column 2"_s}},
      JSONMode());
  const QString valid = u"{\"a\"\r\n:\t[1.5e+3, -0, null,\n\t\ttrue], \"b\" :\"\\u00e9\\/\"}"_s;
  EXPECT_EQ(ToJSON(*TYAML::LoadFromString(valid, JSONMode())),
            u"{\"a\":[1.5E+3,-0,null,true],\"b\":\"\xE9/\"}"_s);
}

TEST(YamlReading, CountsTabsTwiceInJSONMode) {
  const QString text = u"\"a\":\n\t\"b\": 1\n  \"c\": 2"_s;
  EXPECT_EQ(ToJSON(*TYAML::LoadFromString(text, JSONMode())), u"{\"a\":{\"b\":1,\"c\":2}}"_s);
}

TEST(YamlReading, LimitsDepth) {
  const auto lines = [](int count) {
    QString text;
    for (int i = 0; i < count; ++i) text += QString(i, u' ') + u"a:\n"_s;
    return text;
  };
  // What the parser refuses first has a column of its own; only the message counts here.
  const auto isTooDeep = [](const QString& text) {
    return MessageOf([&] { TYAML::LoadFromString(text); }).startsWith(u"Maximum nesting depth exceeded");
  };
  EXPECT_FALSE(isTooDeep(lines(100)));
  EXPECT_TRUE(isTooDeep(lines(101)));
  for (const QString& part : {u"["_s, u"- "_s, u"!a "_s, u"{a: "_s}) {
    EXPECT_FALSE(isTooDeep(part.repeated(1000))) << part.toStdString();
    EXPECT_TRUE(isTooDeep(part.repeated(1001))) << part.toStdString();
  }
  const auto aliases = [](int count) {
    QString text = u"- &a0 [x]\n"_s;
    for (int i = 1; i < count; ++i) text += Format(u"- &a%d [*a%d]\n", i, i - 1);
    return text;
  };
  EXPECT_FALSE(isTooDeep(aliases(999)));  // and the list around them
  EXPECT_TRUE(isTooDeep(aliases(1000)));
}

TEST(YamlReading, LimitsMerging) {
  QString text = u"base: &b {"_s;
  for (int i = 0; i < 2000; ++i) text += Format(u"k%d: 1, ", i);
  text = text.chopped(2) + u"}\nlist:\n"_s + u"- <<: *b\n"_s.repeated(501);
  ExpectErrors(
      {{text, u"The aliases of the document expand to more than 1000000 values at line 504, column 1"_s}});
}

TEST(YamlReading, KeepsComments) {
  const auto root =
      TYAML::LoadFromString(u"# file\na: 1 # one\nb:\n  # inner\n  c: [2] # two\n"_s)->AsMapping();
  EXPECT_FALSE(root->GetHasComments());
  EXPECT_EQ(root->GetValue(u"a")->GetComment(), u"one"_s);
  const auto inner = root->GetObj(u"b"_s);
  EXPECT_EQ(inner->GetComments(), (TStringList{u"file"_s, u"inner"_s}));
  EXPECT_EQ(inner->GetValue(u"c")->GetComment(), u"two"_s);
}

TEST(YamlReading, SplitsStreamsAtTheirMarks) {
  const auto all = [](const QString& text) {
    QString result;
    for (const auto& document : TYAML::LoadAllFromString(text)) result += ToJSON(*document) + u';';
    return result;
  };
  EXPECT_EQ(all(QString()), u"null;"_s);
  EXPECT_EQ(all(u"a: 1\n---\n- b\n...\n# c\n%YAML 1.1\n---\n--- |\n x\n"_s),
            u"{\"a\":1};[\"b\"];null;\"x\\n\";"_s);
  EXPECT_EQ(MessageOf([&] { all(u"a\n---\n[b\n---\nc"_s); }),
            u"Error in document 2: Expected \",\" or \"]\" in flow sequence at line 4, column 1"_s);
  EXPECT_EQ(ReadAsJSON(u"a: 1\n---\n[b"_s), u"{\"a\":1}"_s);  // what follows is not read
  try {
    TYAML::LoadFromString(u"a: 1\nb: ]"_s);
    FAIL();
  } catch (const EYAMLParseException& error) {
    EXPECT_EQ(error.GetLine(), 2);
    EXPECT_EQ(error.GetColumn(), 4);
  }
}

TEST(YamlReading, ReadsFilesOfEveryEncoding) {
  const QTemporaryDir folder;
  const QString path = folder.filePath(u"data.JSON"_s);
  const QString text = u"[\""_s + QString(8190, u'x') + QString(5000, u'\xE9') + u"\"]"_s;  // across blocks
  for (const auto encoding :
       {TTextEncoding::Utf8, TTextEncoding::Utf16LE, TTextEncoding::Utf16BE, TTextEncoding::Ansi})
    for (const bool withBOM : {true, false}) {
      if (!withBOM && GetByteOrderMark(encoding).size() == 2) continue;
      ReplaceFile(path, EncodeText(text, encoding, withBOM));
      EXPECT_EQ(TYAML::LoadFromFile(path)->AsSequence()->GetString(0), text.mid(2, text.size() - 4));
    }
  EXPECT_FALSE(TYAML::DefaultParserOptions().GetJSONMode());
  TYAMLParserOptions options;
  TYAML::LoadAllFromFile(path, options);
  EXPECT_TRUE(options.GetJSONMode());
  EXPECT_THROW(TYAML::LoadFromFile(folder.filePath(u"none.yaml"_s)), EException);
}

}  // namespace
}  // namespace Tarvo::Yaml
