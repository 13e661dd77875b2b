// How Utils/XML.cpp writes its documents.
#pragma once

#include <functional>

#include <QByteArray>

class QIODevice;
struct _xmlNode;

namespace Tarvo {

// The bytes of a text of libxml2.
inline const char* Chars(const unsigned char* text) { return reinterpret_cast<const char*>(text); }

// Writes the node as UTF-8, in pieces that end between two characters, and without a declaration. Line breaks
// are CR LF, also within texts. With an indentation step, every element and CDATA section begins a line,
// unless there is text beside it.
void SerializeXML(const _xmlNode* node, int indentStep,
                  const std::function<void(const QByteArray& piece)>& write);

// Writes text in the encoding of a document. A character that the encoding does not have becomes a reference.
class TEncodedStream {
 public:
  TEncodedStream(QIODevice& stream, const QByteArray& encoding, bool byteOrderMark);  // no encoding is UTF-8

  void Write(const QByteArray& text);  // whole characters of UTF-8

 private:
  QIODevice& FStream;
  QByteArray FEncoding;
};

}  // namespace Tarvo
