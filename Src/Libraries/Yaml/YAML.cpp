#include "Yaml/YAML.h"

#include "Utils/Path.h"
#include "Utils/Streams.h"
#include "Yaml/Reading/Parser.h"
#include "Yaml/Writing/JSONWriter.h"
#include "Yaml/Writing/YAMLWriter.h"

namespace Tarvo::Yaml {

namespace {

void AdaptToFile(TYAMLParserOptions& options, const QString& fileName) {
  if (SameLetters(ExtractFileExt(fileName), u".json")) options.SetJSONMode(true);
}

// The options for several documents.
const TYAMLEmitOptions& ShareOptions(const TYAML::TDocuments& docs) {
  TYAMLEmitOptions& options = docs.front()->GetOptions();
  if (docs.size() > 1) options.SetEmitDocumentMarkers(true);
  return options;
}

}  // namespace

TYAMLParserOptions& TYAML::DefaultParserOptions() {
  static TYAMLParserOptions options;
  return options;
}

TYAMLEmitOptions& TYAML::DefaultWriterOptions() {
  static TYAMLEmitOptions options;
  return options;
}

TYAML::TDocumentPtr TYAML::CreateMapping() {
  return std::make_shared<TYAMLDocument>(std::make_shared<TYAMLMapping>());
}

TYAML::TDocumentPtr TYAML::CreateSequence() {
  return std::make_shared<TYAMLDocument>(std::make_shared<TYAMLSequence>());
}

TYAML::TDocumentPtr TYAML::CreateSet() {
  return std::make_shared<TYAMLDocument>(std::make_shared<TYAMLSet>());
}

TYAML::TDocumentPtr TYAML::LoadFromString(const QString& value, const TYAMLParserOptions& parserOptions) {
  TStringInputReader reader(value);
  return TYAMLParser(reader, parserOptions).Parse();
}

TYAML::TDocuments TYAML::LoadAllFromString(const QString& value, const TYAMLParserOptions& parserOptions) {
  TStringInputReader reader(value);
  return TYAMLParser(reader, parserOptions).ParseAll();
}

TYAML::TDocumentPtr TYAML::LoadFromStream(QIODevice& stream, const TYAMLParserOptions& parserOptions) {
  TStreamInputReader reader(stream);
  return TYAMLParser(reader, parserOptions).Parse();
}

TYAML::TDocuments TYAML::LoadAllFromStream(QIODevice& stream, const TYAMLParserOptions& parserOptions) {
  TStreamInputReader reader(stream);
  return TYAMLParser(reader, parserOptions).ParseAll();
}

TYAML::TDocumentPtr TYAML::LoadFromFile(const QString& fileName) {
  TYAMLParserOptions options = DefaultParserOptions();
  return LoadFromFile(fileName, options);
}

TYAML::TDocumentPtr TYAML::LoadFromFile(const QString& fileName, TYAMLParserOptions& parserOptions) {
  AdaptToFile(parserOptions, fileName);
  TFileInputReader reader(fileName);
  return TYAMLParser(reader, parserOptions).Parse();
}

TYAML::TDocuments TYAML::LoadAllFromFile(const QString& fileName) {
  TYAMLParserOptions options = DefaultParserOptions();
  return LoadAllFromFile(fileName, options);
}

TYAML::TDocuments TYAML::LoadAllFromFile(const QString& fileName, TYAMLParserOptions& parserOptions) {
  AdaptToFile(parserOptions, fileName);
  TFileInputReader reader(fileName);
  return TYAMLParser(reader, parserOptions).ParseAll();
}

QString TYAML::WriteToString(const TYAMLDocument& doc) {
  return TYAMLWriterImpl(doc.GetOptions()).WriteToString(doc);
}

QString TYAML::WriteToString(const TYAMLValue& value, const TYAMLEmitOptions& options) {
  return TYAMLWriterImpl(options).WriteToString(value);
}

void TYAML::WriteToStream(const TYAMLDocument& doc, QIODevice& stream) {
  TYAMLWriterImpl(doc.GetOptions()).WriteToStream(doc, stream);
}

void TYAML::WriteToStream(const TYAMLValue& value, QIODevice& stream, const TYAMLEmitOptions& options) {
  TYAMLWriterImpl(options).WriteToStream(value, stream);
}

void TYAML::WriteToFile(const TYAMLDocument& doc, const QString& fileName) {
  TYAMLWriterImpl(doc.GetOptions()).WriteToFile(doc, fileName);
}

void TYAML::WriteToFile(const TYAMLValue& value, const QString& fileName, const TYAMLEmitOptions& options) {
  TYAMLWriterImpl(options).WriteToFile(value, fileName);
}

QString TYAML::WriteToJSONString(const TYAMLDocument& doc) {
  return TJSONWriterImpl(doc.GetOptions()).WriteToString(doc);
}

QString TYAML::WriteToJSONString(const TYAMLValue& value, const TYAMLEmitOptions& options) {
  return TJSONWriterImpl(options).WriteToString(value);
}

void TYAML::WriteToJSONStream(const TYAMLDocument& doc, QIODevice& stream) {
  TJSONWriterImpl(doc.GetOptions()).WriteToStream(doc, stream);
}

void TYAML::WriteToJSONStream(const TYAMLValue& value, QIODevice& stream, const TYAMLEmitOptions& options) {
  TJSONWriterImpl(options).WriteToStream(value, stream);
}

void TYAML::WriteToJSONFile(const TYAMLDocument& doc, const QString& fileName) {
  TJSONWriterImpl(doc.GetOptions()).WriteToFile(doc, fileName);
}

void TYAML::WriteToJSONFile(const TYAMLValue& value, const QString& fileName,
                            const TYAMLEmitOptions& options) {
  TJSONWriterImpl(options).WriteToFile(value, fileName);
}

QString TYAML::WriteToString(const TDocuments& docs) {
  if (docs.empty()) return {};
  TYAMLWriterImpl writer(ShareOptions(docs));
  QString text;
  for (const auto& doc : docs) {
    if (!text.isEmpty()) text += u"\r\n";
    text += writer.WriteToString(*doc);
  }
  return text;
}

void TYAML::WriteToStream(const TDocuments& docs, QIODevice& stream) {
  if (docs.empty()) return;
  TYAMLEmitOptions options = ShareOptions(docs);
  for (const auto& doc : docs) {
    TYAMLWriterImpl(options).WriteToStream(*doc, stream);
    options.SetWriteBOM(false);
  }
}

void TYAML::WriteToFile(const TDocuments& docs, const QString& fileName) {
  if (docs.empty()) return;
  TReplacedFile file(fileName);
  WriteToStream(docs, file.GetStream());
  file.Commit();
}

QString TYAML::WriteToJSONString(const TDocuments& docs) {
  if (docs.empty()) return {};
  TJSONWriterImpl writer(docs.front()->GetOptions());
  QString text = u"["_s;
  for (const auto& doc : docs) {
    if (&doc != &docs.front()) text += u',';
    text += writer.WriteToString(*doc);
  }
  return text + u']';
}

void TYAML::WriteToJSONStream(const TDocuments& docs, QIODevice& stream) {
  if (docs.empty()) return;
  WriteBytes(stream, EncodeText(WriteToJSONString(docs), docs.front()->GetOptions().GetEncoding()));
}

void TYAML::WriteToJSONFile(const TDocuments& docs, const QString& fileName) {
  if (docs.empty()) return;
  TReplacedFile file(fileName);
  WriteToJSONStream(docs, file.GetStream());
  file.Commit();
}

}  // namespace Tarvo::Yaml
