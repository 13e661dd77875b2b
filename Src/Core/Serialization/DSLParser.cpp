#include "Serialization/DSLParser.h"

#include "Serialization/DSL.h"
#include "Serialization/ObjectReader.h"
#include "Serialization/ObjectWriter.h"
#include "Serialization/Registry.h"
#include "Utils/Strings.h"

namespace Tarvo {

namespace {

using enum TDSLTokenKind;
using enum TDSLParserErrorType;

constexpr TDSLTokenKinds Blanks{tkWhiteSpace};
constexpr TDSLTokenKinds LineEnds{tkLineEnd};
constexpr TDSLTokenKinds BlanksAndLineEnds{tkWhiteSpace, tkLineEnd};

// The lines of a script without the indentation that the format adds to each.
QString RemoveIndentation(QStringView script, qsizetype indentation) {
  TStringList lines = SplitStr(script);
  for (QString& line : lines) {
    qsizetype blanks = 0;
    while (blanks < line.size() && blanks < indentation && line[blanks] == u' ') ++blanks;
    line.remove(0, blanks);
  }
  return lines.Join(u"\r\n");
}

// Without what stands before an "endscript" on a line of its own.
QStringView WithoutLastIndentation(QStringView script) {
  QStringView rest = script;
  while (rest.endsWith(u' ') || rest.endsWith(u'\t')) rest.chop(1);
  return rest.isEmpty() || rest.endsWith(u'\n') || rest.endsWith(u'\r') ? rest : script;
}

}  // namespace

void TDSLParser::DoParse(TResult& result) {
  FDepth = 0;
  AdvanceToNext();
  while (!Expect({tkProject, tkEOF})) AdvanceToNext();
  if (!ExpectOrReport({tkProject}, ExpectedProject)) return;

  const TClassInfo* projectClass =
      FProjectClass ? FProjectClass : TSerializationRegistry::FindClass(u"project"_s).ClassType;
  const auto project = projectClass ? std::dynamic_pointer_cast<IKQProject>(projectClass->Create()) : nullptr;
  if (!project) return ReportError(ProjectClassNotFound);

  const auto node = std::make_shared<TProjectASTNode>(project);
  result.AST = node;
  node->SetStartTextPosition(CurrentToken().GetStartPosition());
  FProject = project;
  AdvanceToNext();
  MatchObject(project);
  node->SetEndTextPosition(CurrentToken().GetEndPosition());
}

bool TDSLParser::MatchObject(const TObjectPtr& object) {
  Skip(BlanksAndLineEnds);
  if (!ExpectOrReport({tkBegin}, ExpectedBegin)) return false;
  if (FDepth == MaximumObjectDepth) {
    ReportError(NestedTooDeep);
    return false;
  }
  AdvanceToNext();
  ++FDepth;
  const bool isMatched = MatchMembers(object);
  --FDepth;
  object->Loaded();
  return isMatched;
}

// The end of the text ends every object.
bool TDSLParser::MatchMembers(const TObjectPtr& object) {
  while (!Expect(tkEOF)) {
    Skip(BlanksAndLineEnds);
    if (!ExpectOrReport({tkText, tkEnd}, ExpectedEnd)) return false;
    if (Expect(tkEnd)) return MatchObjectEnd();
    if (!MatchProperty(object)) return false;
  }
  return true;
}

bool TDSLParser::MatchObjectEnd() {
  AdvanceToNext();
  Skip(Blanks);
  if (!ExpectOrReport({tkLineEnd, tkEOF}, ExpectedLineEnd)) return false;
  AdvanceToNextIf(tkLineEnd);
  return true;
}

bool TDSLParser::MatchProperty(const TObjectPtr& object) {
  const QString name = CurrentToken().GetValue().toString();
  AdvanceToNext();
  Skip(Blanks);
  if (!ExpectOrReport({tkEquals, tkGreaterThan, tkLineEnd}, ExpectedEqualsOrGreaterThanOrLineEnd))
    return false;
  if (Expect(tkEquals)) return MatchPropertyValue(*object, name);
  if (Expect(tkGreaterThan)) return MatchScriptProperty(*object, name);
  return MatchObjectWithRecovery(object, name);
}

bool TDSLParser::MatchPropertyValue(TSerializableObject& object, const QString& name) {
  QString value;
  const bool isRead = ReadPropertyValue(value);
  const bool isExtra = name.startsWith(u"as.", Qt::CaseInsensitive);
  if (isExtra && !isRead) return false;
  if (auto* extended = isExtra ? dynamic_cast<ICustomPropertyObject*>(&object) : nullptr) {
    const QString extraName = name.mid(3);
    if (extended->HasProperty(extraName)) ReadExtraValue(*extended, extraName, value);
    return true;
  }
  const TPropertyInfo* property = FindStoredProperty(object, QStringView(name).mid(isExtra ? 3 : 0));
  if (property && isRead) ReadValue(object, *property, value);
  return isRead || !property;
}

bool TDSLParser::MatchScriptProperty(TSerializableObject& object, const QString& name) {
  QString script;
  AdvanceToNext();
  if (!ReadScriptProperty(script)) return false;
  if (const TPropertyInfo* property = FindStoredProperty(object, name)) ReadValue(object, *property, script);
  return true;
}

// A class that is not registered is skipped with all below it: its members go to an object that is thrown
// away.
bool TDSLParser::MatchObjectWithRecovery(const TObjectPtr& parent, const QString& className) {
  const TClassInfo* info = TSerializationRegistry::FindClass(className).ClassType;
  if (!info)
    ReportOmission(
        {TOmission::TKind::UnknownClass, className, u"class : "_s + className + u" not registered"_s});
  const TObjectPtr child =
      CreateObject(info ? *info : ClassOf<TSerializableObject>(), className, parent, FProject);
  {
    const TObjectStateScope reading(*child, TObjectState::osReading);
    if (!MatchObject(child)) return false;
  }
  if (info) parent->AddChildObject(child);
  return true;
}

bool TDSLParser::ReadPropertyValue(QString& value) {
  AdvanceToNext();
  Skip(Blanks);
  if (!ExpectOrReport({tkText, tkQuotedText}, ExpectedText)) return false;
  if (Expect(tkQuotedText)) {
    ReadPropertyValueQuotedText(value);
  } else {
    value = UnEscapeString(CurrentToken().GetValue());
    AdvanceToNext();
  }
  Skip(LineEnds);
  return true;
}

// Quoted texts with a plus sign between them are the lines of one value. A plus sign behind the last is
// harmless.
void TDSLParser::ReadPropertyValueQuotedText(QString& value) {
  value = UnEscapeString(CurrentToken().GetValue());
  AdvanceToNext();
  Skip(Blanks);
  while (AdvanceToNextIf(tkPlus)) {
    Skip(BlanksAndLineEnds);
    if (!Expect(tkQuotedText)) return;
    value += u"\r\n"_s + UnEscapeString(CurrentToken().GetValue());
    AdvanceToNext();
    Skip(Blanks);
  }
}

bool TDSLParser::ReadScriptProperty(QString& value) {
  Skip(BlanksAndLineEnds);
  if (!ExpectOrReport({tkBeginScript}, ExpectedScriptBegin)) return false;
  const qsizetype indentation = CurrentToken().GetStartPosition().Character + 1;
  AdvanceToNext();
  Skip(Blanks);
  Skip(LineEnds);
  const qsizetype start = CurrentToken().GetStartPosition().Offset;
  while (!Expect({tkEndScript, tkEOF})) AdvanceToNext();
  if (!ExpectOrReport({tkEndScript}, ExpectedScriptEnd)) return false;
  const QStringView script =
      QStringView(Lexer().GetContent()).sliced(start - 1, CurrentToken().GetStartPosition().Offset - start);
  value = RemoveIndentation(WithoutLastIndentation(script), indentation);
  AdvanceToNext();
  return true;
}

bool TDSLParser::ExpectOrReport(TDSLTokenKinds kinds, TDSLParserErrorType error) {
  if (Expect(kinds)) return true;
  ReportError(error);
  return false;
}

void TDSLParser::Skip(TDSLTokenKinds kinds) {
  while (Expect(kinds)) AdvanceToNext();
}

QString TDSLParser::GetErrorString(TDSLParserErrorType type, const QString& got, const QString&) const {
  constexpr QStringView messages[] = {u"Expected project but got \"%s\".",
                                      u"Expected begin but got \"%s\".",
                                      u"Expected beginscript but got \"%s\".",
                                      u"Expected end but got \"%s\".",
                                      u"Expected endscript but got \"%s\".",
                                      u"Expected CRLF but got \"%s\".",
                                      u"Expected = or > or CRLF but got \"%s\".",
                                      u"Expected Text but got \"%s\".",
                                      u"Could not load the project seralization class.",
                                      u"The objects are nested too deep."};
  return Format(messages[size_t(type)], got);
}

}  // namespace Tarvo
