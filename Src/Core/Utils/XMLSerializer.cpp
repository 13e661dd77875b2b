#include "Utils/XMLSerializer.h"

#include <QIODevice>
#include <libxml/tree.h>
#include <libxml/xmlIO.h>

#include "Utils/Encodings.h"
#include "Utils/Exceptions.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

const char* Chars(const xmlChar* text) { return reinterpret_cast<const char*>(text); }

// What stands for the character in a file, or none when it stands for itself.
const char* FindEscape(const char* c, bool inAttribute) {
  switch (*c) {
    case '&':
      return "&amp;";
    case '<':
      return "&lt;";
    case '>':
      return "&gt;";
    case '"':
      return inAttribute ? "&quot;" : nullptr;
    case '\t':
      return inAttribute ? "&#9;" : nullptr;
    case '\n':
      return inAttribute ? "&#10;" : "\r\n";
    case '\r':  // alone, it would come back as LF
      return inAttribute || c[1] != '\n' ? "&#13;" : "";
    default:
      return nullptr;
  }
}

bool BeginsLine(const xmlNode* node) {
  return node->type == XML_ELEMENT_NODE || node->type == XML_CDATA_SECTION_NODE;
}

void NormaliseLineBreaks(QByteArray& text) {
  if (text.contains('\n')) text.replace("\r\n", "\n").replace('\n', "\r\n");
}

using TWriteProc = std::function<void(const QByteArray& piece)>;
constexpr qsizetype PieceSize = 16 * 1024;

// Writes a node and all below it.
class TSerializer {
 public:
  TSerializer(int indentStep, const TWriteProc& write) : FStep(indentStep), FWrite(write) {}

  void Write(const xmlNode* node);
  void Flush();

 private:
  void WriteElement(const xmlNode* element);
  void WriteAttributes(const xmlNode* element);
  void WriteContent(const xmlNode* element);
  void WriteCData(QByteArray text);
  void WriteName(const xmlNs* space, const xmlChar* name);
  void WriteEscaped(const char* text, bool inAttribute);
  void WriteOther(const xmlNode* node);
  bool IsIndented(const xmlNode* element) const;
  void BeginLine() { FText.append("\r\n").append(FLevel, ' '); }

  int FStep;
  const TWriteProc& FWrite;
  int FLevel = 0;
  QByteArray FText;  // what is not written yet
};

void TSerializer::Write(const xmlNode* node) {
  if (FText.size() >= PieceSize) Flush();
  switch (node->type) {
    case XML_DOCUMENT_NODE:
      for (const xmlNode* child = node->children; child; child = child->next) {
        Write(child);
        FText.append("\r\n");
      }
      break;
    case XML_ELEMENT_NODE:
      WriteElement(node);
      break;
    case XML_TEXT_NODE:
      WriteEscaped(Chars(node->content), false);
      break;
    case XML_CDATA_SECTION_NODE:
      WriteCData(Chars(node->content));
      break;
    default:
      WriteOther(node);
  }
}

void TSerializer::Flush() {
  FWrite(FText);
  FText.resize(0);  // keeps the memory
}

void TSerializer::WriteElement(const xmlNode* element) {
  FText.append('<');
  WriteName(element->ns, element->name);
  WriteAttributes(element);
  if (!element->children) {
    FText.append("/>");
    return;
  }
  FText.append('>');
  WriteContent(element);
  FText.append("</");
  WriteName(element->ns, element->name);
  FText.append('>');
}

void TSerializer::WriteAttributes(const xmlNode* element) {
  for (const xmlNs* space = element->nsDef; space; space = space->next) {
    FText.append(space->prefix ? " xmlns:" : " xmlns").append(Chars(space->prefix)).append("=\"");
    WriteEscaped(Chars(space->href), true);
    FText.append('"');
  }
  for (const xmlAttr* attribute = element->properties; attribute; attribute = attribute->next) {
    FText.append(' ');
    WriteName(attribute->ns, attribute->name);
    FText.append("=\"");
    for (const xmlNode* part = attribute->children; part; part = part->next)
      if (part->type == XML_TEXT_NODE)
        WriteEscaped(Chars(part->content), true);
      else
        WriteOther(part);
    FText.append('"');
  }
}

void TSerializer::WriteContent(const xmlNode* element) {
  const bool isIndented = IsIndented(element);
  FLevel += FStep;
  for (const xmlNode* child = element->children; child; child = child->next) {
    if (isIndented && BeginsLine(child)) BeginLine();
    Write(child);
  }
  FLevel -= FStep;
  if (isIndented) BeginLine();
}

bool TSerializer::IsIndented(const xmlNode* element) const {
  if (FStep == 0) return false;
  bool hasLines = false;
  for (const xmlNode* child = element->children; child; child = child->next) {
    if (child->type == XML_TEXT_NODE || child->type == XML_ENTITY_REF_NODE) return false;
    hasLines = hasLines || BeginsLine(child);
  }
  return hasLines;
}

void TSerializer::WriteCData(QByteArray text) {
  NormaliseLineBreaks(text);
  // An end mark within the text is divided between two sections, which are read as one.
  FText.append("<![CDATA[").append(text.replace("]]>", "]]]]><![CDATA[>")).append("]]>");
}

void TSerializer::WriteName(const xmlNs* space, const xmlChar* name) {
  if (space && space->prefix) FText.append(Chars(space->prefix)).append(':');
  FText.append(Chars(name));
}

void TSerializer::WriteEscaped(const char* text, bool inAttribute) {
  const char* begin = text;
  for (; *text; ++text) {
    const char* escape = FindEscape(text, inAttribute);
    if (!escape) continue;
    FText.append(begin, text - begin).append(escape);
    begin = text + 1;
  }
  FText.append(begin, text - begin);
}

// Comments, processing instructions, document types and references to entities.
void TSerializer::WriteOther(const xmlNode* node) {
  xmlBuffer* buffer = xmlBufferCreate();
  xmlNodeDump(buffer, node->doc, const_cast<xmlNode*>(node), 0, 0);
  QByteArray text(Chars(xmlBufferContent(buffer)), xmlBufferLength(buffer));
  xmlBufferFree(buffer);
  NormaliseLineBreaks(text);
  FText.append(text);
}

}  // namespace

void SerializeXML(const xmlNode* node, int indentStep, const TWriteProc& write) {
  TSerializer serializer(indentStep, write);
  serializer.Write(node);
  serializer.Flush();
}

TEncodedStream::TEncodedStream(QIODevice& stream, const QByteArray& encoding, bool byteOrderMark)
    : FStream(stream), FEncoding(encoding.isEmpty() ? "UTF-8" : encoding.toUpper()) {
  if (byteOrderMark)
    WriteBytes(GetByteOrderMark(FEncoding == "UTF-16" ? TTextEncoding::Utf16LE : TTextEncoding::Utf8));
}

void TEncodedStream::Write(const QByteArray& text) {
  if (FEncoding == "UTF-8") return WriteBytes(text);
  if (FEncoding == "UTF-16") return WriteBytes(EncodeText(QString::fromUtf8(text), TTextEncoding::Utf16LE));
  xmlCharEncodingHandler* encoder = xmlFindCharEncodingHandler(FEncoding);
  if (!encoder) throw EException(u"Unknown XML encoding : "_s + QString::fromLatin1(FEncoding));
  QByteArray bytes;
  const auto append = [](void* context, const char* data, int size) {
    static_cast<QByteArray*>(context)->append(data, size);
    return size;
  };
  xmlOutputBuffer* output = xmlOutputBufferCreateIO(append, nullptr, &bytes, encoder);
  xmlOutputBufferWrite(output, int(text.size()), text.data());
  xmlOutputBufferClose(output);  // ends the encoder too
  WriteBytes(bytes);
}

void TEncodedStream::WriteBytes(const QByteArray& bytes) {
  if (FStream.write(bytes) != bytes.size()) throw EException(u"Cannot write XML. "_s + FStream.errorString());
}

}  // namespace Tarvo
