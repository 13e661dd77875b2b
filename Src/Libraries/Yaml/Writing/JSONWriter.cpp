#include "Yaml/Writing/JSONWriter.h"

#include "Yaml/Escapes.h"

namespace Tarvo::Yaml {

namespace {

class TJSONLayout {
 public:
  TJSONLayout(TYAMLWriter& writer, const TYAMLEmitOptions& options)
      : FWriter(writer), FIsPretty(options.GetPrettyPrint()), FIndentSize(options.GetIndentSize()) {}

  void WriteValue(const TYAMLValue& value) {
    if (value.IsMapping())
      WriteMapping(static_cast<const TYAMLMapping&>(value));
    else if (value.IsCollection())
      WriteSequence(static_cast<const TYAMLSequence&>(value));
    else
      WriteScalar(value);
  }

 private:
  void WriteMapping(const TYAMLMapping& mapping) {
    FWriter.Write(u"{");
    ++FIndentLevel;
    for (const auto& pair : mapping.GetPairs()) {
      BeginMember(&pair == mapping.GetPairs().data());
      WriteString(pair.Key);
      FWriter.Write(FIsPretty ? u": " : u":");
      const TWriteLimits::TStep step(FLimits, mapping, *pair.Value);
      WriteValue(*pair.Value);
    }
    End(mapping, u"}");
  }

  void WriteSequence(const TYAMLSequence& sequence) {
    FWriter.Write(u"[");
    ++FIndentLevel;
    for (const auto& item : sequence.GetItems()) {
      BeginMember(&item == sequence.GetItems().data());
      const TWriteLimits::TStep step(FLimits, sequence, *item);
      WriteValue(*item);
    }
    End(sequence, u"]");
  }

  void WriteScalar(const TYAMLValue& value) {
    QString text;
    if (value.IsNull())
      text = u"null"_s;
    else if (value.IsBoolean())
      text = value.AsBoolean() ? u"true"_s : u"false"_s;
    else if (value.IsInteger())
      text = PortableInteger(value.GetRawValue());
    else if (value.IsFloat())
      text = FormatFloat(value.GetRawValue());
    if (text.isEmpty())  // a text, or a number that cannot be read
      WriteString(value.GetRawValue());
    else
      FWriter.Write(text);
  }

  // JSON has no ".inf" and no ".nan".
  static QString FormatFloat(const QString& text) {
    const QString number = PortableFloat(text);
    return number.isEmpty() || number.back().isDigit() ? number : u"null"_s;
  }

  void WriteString(QStringView text) {
    FWriter.Write(u"\"");
    FWriter.Write(EscapeStringForJSON(text));
    FWriter.Write(u"\"");
  }

  void BeginMember(bool isFirst) {
    if (!isFirst) FWriter.Write(u",");
    WriteNewlineAndIndent();
  }

  void End(const TYAMLValue& collection, QStringView bracket) {
    --FIndentLevel;
    if (collection.GetCount() > 0) WriteNewlineAndIndent();
    FWriter.Write(bracket);
  }

  void WriteNewlineAndIndent() {
    if (FIsPretty) FWriter.Write(u"\r\n"_s + QString(FIndentLevel * FIndentSize, u' '));
  }

  TYAMLWriter& FWriter;
  const bool FIsPretty;
  const int FIndentSize;
  int FIndentLevel = 0;
  TWriteLimits FLimits;
};

}  // namespace

void TJSONWriterImpl::Write(const TYAMLValue& root, TYAMLWriter& writer) {
  TJSONLayout(writer, FOptions).WriteValue(root);
}

QString EscapeStringForJSON(QStringView value) {
  QString text;
  text.reserve(value.size());
  for (const QChar c : value) {
    if (c < u' ' || c == u'"' || c == u'\\' || c.isSurrogate())
      text += EscapeCharacter(c, true);
    else
      text += c;
  }
  return text;
}

}  // namespace Tarvo::Yaml
