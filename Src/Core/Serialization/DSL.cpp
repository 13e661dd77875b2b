#include "Serialization/DSL.h"

#include <algorithm>

#include "Serialization/DSLParser.h"
#include "Serialization/KeptValues.h"
#include "Serialization/ObjectWriter.h"
#include "Utils/Exceptions.h"
#include "Utils/Objects/ClassInfo.h"
#include "Utils/Streams.h"
#include "Utils/StringList.h"

namespace Tarvo {

namespace {

constexpr QStringView EscapedCharacters = u"\\\"+=>";

// A word that the parser can tell from a keyword.
bool IsWord(const QString& text, bool allowProject) {
  return !text.isEmpty() && std::ranges::none_of(text, EndsText) &&
         GetKeyword(text, allowProject) == TDSLTokenKind::tkText;
}

// The parser would take a word of it for the end of the script, or for the beginning of another one.
bool HoldsKeyword(const QString& script) {
  const auto has = [&script](QStringView word) { return script.contains(word, Qt::CaseInsensitive); };
  if (!has(u"endscript") && !has(u"beginscript")) return false;
  TTextReader reader(u"beginscript "_s + script);
  TDSLLexer lexer(reader);
  lexer.Next();
  constexpr TDSLTokenKinds ends{TDSLTokenKind::tkEndScript, TDSLTokenKind::tkBeginScript,
                                TDSLTokenKind::tkEOF};
  auto token = lexer.Next();
  while (!ends.Contains(token.GetTokenKind())) token = lexer.Next();
  return !token.IsKind(TDSLTokenKind::tkEOF);
}

// A text that ends with a line break has an empty last line. A script has none.
TStringList GetLines(const QString& text) {
  TStringList lines = TStringList::FromText(text);
  if (text.isEmpty() || text.endsWith(u'\r') || text.endsWith(u'\n')) lines.emplace_back();
  return lines;
}

class TTextWriter final : public TObjectWriter {
 public:
  TTextWriter(TCryptoAlgorithm algorithm, QIODevice& stream, TTextEncoding encoding)
      : TObjectWriter(algorithm), FStream(stream), FEncoding(encoding) {}

  void WriteProject(IKQProject& project) {
    WriteBytes(FStream, GetByteOrderMark(FEncoding));
    WriteObject(project);
    Flush();
  }

 private:
  // For the root, the format has a keyword.
  QString GetObjectName(const TSerializableObject& object) const override {
    return FIndent == 0 ? u"project"_s : GetSerializeName(object);
  }

  void BeginObject(const TSerializableObject& object, const QString& name) override {
    if (name.isEmpty()) throw EException(u"No serializationType for "_s + object.GetClass().GetName());
    CheckName(name);
    if (FText.size() > PieceSize) Flush();
    WriteLine(name);
    WriteLine(u"begin");
    FIndent += IndentStep;
  }

  void EndObject() override {
    FIndent -= IndentStep;
    if (FIndent == 0)
      FText += u"end";  // without a line end
    else
      WriteLine(u"end");
  }

  void WriteValue(const TStoredProperty& property, const QString& text) override {
    if (text.contains(QChar())) return WriteValue(property, WithoutNul(text));
    if (property.IsScript && !text.isEmpty() && !HoldsKeyword(text))
      WriteScript(property.Name, text);
    else
      WriteText(property.Name, text);
  }

  void WriteKeptValue(const TKeptValue& value) override {
    if (value.Form == TKeptValue::TForm::Script && !value.Text.isEmpty() && !HoldsKeyword(value.Text))
      WriteScript(value.Name, value.Text);
    else
      WriteText(value.Name, WithoutNul(value.Text));
  }

  void WriteProperty(const QString& name, TCustomPropType, const QString& value) override {
    WriteText(u"as."_s + LowerLetters(name), WithoutNul(value));
  }

  void WriteScript(const QString& name, const QString& script) {
    WriteLine(name + u" >"_s);
    WriteLine(u"beginscript");
    FIndent += IndentStep;
    for (const QString& line : TStringList::FromText(script)) WriteLine(line);
    FIndent -= IndentStep;
    WriteLine(u"endscript");
  }

  // Every line but the first begins below the quotation mark of the first.
  void WriteText(const QString& name, const QString& text) {
    CheckName(name);
    const QString escaped = EscapeString(text);
    StartLine(FIndent);
    FText.append(name).append(u" = ");
    if (IsWord(escaped, true)) {
      FText.append(escaped);
    } else {
      const TStringList lines = GetLines(escaped);
      for (size_t i = 0; i < lines.size(); ++i) {
        if (i > 0) {
          FText.append(u" +\r\n");
          StartLine(FIndent + name.size() + 3);
        }
        FText.append(u'"').append(lines[i]).append(u'"');
      }
    }
    FText.append(u"\r\n");
  }

  void WriteLine(QStringView line) {
    StartLine(FIndent);
    FText.append(line).append(u"\r\n");
  }

  void StartLine(qsizetype indent) { FText.resize(FText.size() + indent, u' '); }

  void Flush() {
    WriteBytes(FStream, EncodeText(FText, FEncoding));
    FText.resize(0);  // keeps the memory
  }

  // Names come from plug-ins too. One that is no word would make the file unreadable.
  static void CheckName(const QString& name) {
    if (!IsValidName(name)) throw EException(u"\""_s + name + u"\" is not a valid name in a project"_s);
  }

  // The only character that the format cannot hold, since it would end the text.
  static QString WithoutNul(QString text) { return text.replace(QChar(), u' '); }

  static constexpr qsizetype IndentStep = 2;
  static constexpr qsizetype PieceSize = 64 * 1024;

  QIODevice& FStream;
  TTextEncoding FEncoding;
  qsizetype FIndent = 0;
  QString FText;  // what is not written yet
};

}  // namespace

bool IsValidName(const QString& name) { return IsWord(name, false) && !EscapedCharacters.contains(name[0]); }

QString EscapeString(const QString& text) {
  const auto isEscaped = [](QChar c) { return EscapedCharacters.contains(c); };
  if (std::ranges::none_of(text, isEscaped)) return text;
  QString result;
  for (const QChar c : text) {
    if (isEscaped(c)) result += u'\\';
    result += c;
  }
  return result;
}

QString UnEscapeString(QStringView text) {
  QString result;
  for (qsizetype i; (i = text.indexOf(u'\\')) >= 0;) {
    const bool isEscape = i + 1 < text.size() && EscapedCharacters.contains(text[i + 1]);
    result += text.first(isEscape ? i : i + 1);
    if (isEscape) result += text[++i];
    text = text.sliced(i + 1);
  }
  return result += text;
}

void TDSLWriter::WriteToStream(IKQProject& project, QIODevice& stream, TTextEncoding encoding) {
  TTextWriter(project.GetCryptoAlgorithm(), stream, encoding).WriteProject(project);
}

std::shared_ptr<IKQProject> TDSLProjectReader::ReadFromStream(QIODevice& stream,
                                                              const TClassInfo* projectClass) {
  TTextReader reader(stream);
  const qsizetype unreadable = reader.GetContent().indexOf(QChar::ReplacementCharacter);
  if (unreadable >= 0) {
    reader.SetOffset(unreadable + 1);
    ReportOmission(
        {TOmission::TKind::Value, {}, u"There is a character that cannot be read"_s, reader.GetPosition()});
  }
  const auto result = TDSLParser(projectClass).Parse(reader);
  if (!result.Errors.empty()) {
    QString message = u"Error parsing project. Errors Reported: "_s;
    int number = 0;
    for (const auto& error : result.Errors)
      message += Format(u"Error %d [%d],[%d] %s %s\r\n", ++number, error.TextPositionRange.Start.Line,
                        error.TextPositionRange.Start.Character, error.ErrorDescription,
                        error.TextPositionRange.Start.Describe());
    throw EException(message);
  }
  return std::static_pointer_cast<TProjectASTNode>(result.AST)->GetProject();
}

}  // namespace Tarvo
