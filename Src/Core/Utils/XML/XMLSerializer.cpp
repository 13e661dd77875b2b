/*
 * Turns a libxml2 tree into UTF-8 text and encodes such text for a stream. TSerializer walks the
 * tree recursively, gathers its output in one buffer and passes that to the caller's procedure
 * when it has grown large, and once more at the end. TEncodedStream is the usual receiver: it may
 * write a byte order mark first and then converts each piece by itself. This works because pieces
 * end between nodes, never within a character.
 */
#include "Utils/XML/XMLSerializer.h"

#include <libxml/tree.h>
#include <libxml/xmlIO.h>

#include "Utils/Encodings.h"
#include "Utils/Exceptions.h"
#include "Utils/Streams.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

// What stands for the character in a file, or none when it stands for itself.
const char* FindEscape(char previous, const char* c, bool inAttribute) {
  // Null keeps the character, while an empty string drops it. Tabs and line breaks in attributes
  // are written as references because a parser would turn the bare characters into blanks.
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
    case '\r':  // one that does not begin a line break would come back as LF
      // In a text, CR LF comes out once: the CR gives nothing and the LF writes both. With CR CR
      // LF, both CRs become references and the LF is written as CR LF. Looking at c[1] is possible
      // even for the last character, as a zero follows it.
      return inAttribute || c[1] != '\n' || previous == '\r' ? "&#13;" : "";
    default:
      return nullptr;
  }
}

bool BeginsLine(const xmlNode* node) {
  return node->type == XML_ELEMENT_NODE || node->type == XML_CDATA_SECTION_NODE;
}

// What the node holds, with CR LF as line breaks.
QByteArray GetLines(const xmlNode* node) {
  QByteArray text = Chars(node->content);
  // Pairs are first reduced to LF, so that the second step does not make CR CR LF of them.
  if (text.contains('\n')) text.replace("\r\n", "\n").replace('\n', "\r\n");
  return text;
}

using TWriteProc = std::function<void(const QByteArray& piece)>;
// A threshold and not a maximum: the size is looked at only when a node begins, so one long text
// makes a longer piece.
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
  void WriteName(const xmlNs* space, const xmlChar* name);
  void WriteEscaped(const char* text, bool inAttribute);
  void WriteDocumentType(const xmlDtd* type);
  bool IsIndented(const xmlNode* element) const;
  void BeginLine() { FText.append("\r\n").append(FLevel, ' '); }

  int FStep;
  // Only a reference, so the procedure must outlive the serializer.
  const TWriteProc& FWrite;
  int FLevel = 0;
  QByteArray FText;  // what is not written yet
};

void TSerializer::Write(const xmlNode* node) {
  if (FText.size() >= PieceSize) Flush();
  switch (node->type) {
    case XML_DOCUMENT_NODE:
      // Each part at the top, such as a comment or the document element, ends with a line break,
      // the last one too.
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
      // An end mark within the text is divided between two sections, which are read as one.
      FText.append("<![CDATA[").append(GetLines(node).replace("]]>", "]]]]><![CDATA[>")).append("]]>");
      break;
    case XML_COMMENT_NODE:
      FText.append("<!--").append(GetLines(node)).append("-->");
      break;
    case XML_PI_NODE:
      FText.append("<?")
          .append(Chars(node->name))
          .append(node->content ? " " : "")
          .append(GetLines(node))
          .append("?>");
      break;
    case XML_ENTITY_REF_NODE:
      FText.append('&').append(Chars(node->name)).append(';');
      break;
    case XML_DTD_NODE:
      WriteDocumentType(reinterpret_cast<const xmlDtd*>(node));
      break;
    default:  // nothing else stands in a document
      break;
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
  // An element without children takes the short form, so one emptied by SetText is written like
  // one that never had a text.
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
    // An empty value may have no child node, and then just the quotation marks are written.
    if (attribute->children) WriteEscaped(Chars(attribute->children->content), true);
    FText.append('"');
  }
}

void TSerializer::WriteContent(const xmlNode* element) {
  // Decided for each element by its own children, so an element within mixed content may still be
  // indented inside.
  const bool isIndented = IsIndented(element);
  FLevel += FStep;
  for (const xmlNode* child = element->children; child; child = child->next) {
    if (isIndented && BeginsLine(child)) BeginLine();
    Write(child);
  }
  // Lowered before the last line break, so the end tag stands below its start tag. With a step of
  // 2, children of an outermost element are at 2 and its end tag is at 0.
  FLevel -= FStep;
  if (isIndented) BeginLine();
}

bool TSerializer::IsIndented(const xmlNode* element) const {
  if (FStep == 0) return false;
  bool hasLines = false;
  for (const xmlNode* child = element->children; child; child = child->next) {
    // Line breaks added beside a text would become part of it when the file is read again, so one
    // such child rules out indentation for all.
    if (child->type == XML_TEXT_NODE || child->type == XML_ENTITY_REF_NODE) return false;
    hasLines = hasLines || BeginsLine(child);
  }
  return hasLines;
}

void TSerializer::WriteName(const xmlNs* space, const xmlChar* name) {
  if (space && space->prefix) FText.append(Chars(space->prefix)).append(':');
  FText.append(Chars(name));
}

// Copies whole runs between escapes. For a<b it appends "a" with the escape, and the line behind
// the loop appends "b". The previous character is the one from the source, not what was written
// for it.
void TSerializer::WriteEscaped(const char* text, bool inAttribute) {
  const char* begin = text;
  char previous = 0;
  for (; *text; previous = *text++) {
    const char* escape = FindEscape(previous, text, inAttribute);
    if (!escape) continue;
    FText.append(begin, text - begin).append(escape);
    begin = text + 1;
  }
  FText.append(begin, text - begin);
}

// The declarations within a document type have done their work, and are left out.
void TSerializer::WriteDocumentType(const xmlDtd* type) {
  FText.append("<!DOCTYPE ").append(Chars(type->name));
  if (type->ExternalID) FText.append(" PUBLIC \"").append(Chars(type->ExternalID)).append('"');
  // The word SYSTEM is written only without a public identifier; behind one, the address follows
  // directly.
  if (type->SystemID) {
    const QByteArray address = Chars(type->SystemID);
    // No escapes exist in this place, so an address with a quotation mark is put between
    // apostrophes.
    const char quote = address.contains('"') ? '\'' : '"';
    FText.append(type->ExternalID ? " " : " SYSTEM ").append(quote).append(address).append(quote);
  }
  FText.append('>');
}

}  // namespace

void SerializeXML(const xmlNode* node, int indentStep, const TWriteProc& write) {
  TSerializer serializer(indentStep, write);
  serializer.Write(node);
  // Sends what is left in the buffer. A short document never reaches the threshold and is written
  // only here.
  serializer.Flush();
}

// The name is kept in upper case, so that "utf-8" also matches the comparisons in Write. The mark
// goes out at once, ahead of any text.
TEncodedStream::TEncodedStream(QIODevice& stream, const QByteArray& encoding, bool byteOrderMark)
    : FStream(stream), FEncoding(encoding.isEmpty() ? "UTF-8" : encoding.toUpper()) {
  if (byteOrderMark)
    WriteBytes(FStream,
               GetByteOrderMark(FEncoding == "UTF-16" ? TTextEncoding::Utf16LE : TTextEncoding::Utf8));
}

void TEncodedStream::Write(const QByteArray& text) {
  if (FEncoding == "UTF-8") return WriteBytes(FStream, text);
  if (FEncoding == "UTF-16")
    return WriteBytes(FStream, EncodeText(DecodeText(text, TTextEncoding::Utf8), TTextEncoding::Utf16LE));
  // Looked up anew for each piece, because closing the buffer below also ends the encoder. An
  // unknown name therefore raises at the first Write and not in the constructor.
  xmlCharEncodingHandler* encoder = xmlFindCharEncodingHandler(FEncoding);
  if (!encoder) throw EException(u"Unknown XML encoding : "_s + QString::fromLatin1(FEncoding));
  QByteArray bytes;
  const auto append = [](void* context, const char* data, int size) {
    static_cast<QByteArray*>(context)->append(data, size);
    // Reports all bytes as taken; a smaller number would tell the library that some are left.
    return size;
  };
  xmlOutputBuffer* output = xmlOutputBufferCreateIO(append, nullptr, &bytes, encoder);
  xmlOutputBufferWrite(output, int(text.size()), text.data());
  // Closing also flushes, so the bytes are complete only after this line.
  xmlOutputBufferClose(output);  // ends the encoder too
  WriteBytes(FStream, bytes);
}

}  // namespace Tarvo
