// XML documents to load, search, build and save.
#pragma once

#include <memory>
#include <vector>

#include <QString>

class QIODevice;

namespace Tarvo {

enum class TXMLNodeKind { Element, Text, CData, Other };

// A node of a document, or none. It is copied like a pointer, and valid until it is removed or its document
// goes. A node that is none can be read, and has nothing to say.
//
//   for (const TXMLNode& action : document.SelectNodes(u"/project/actions/action"_s))
//     Load(action.GetAttribute(u"id"), action.GetElement(u"value").GetText());
class TXMLNode {
 public:
  TXMLNode() = default;

  explicit operator bool() const { return FNode != nullptr; }
  bool operator==(const TXMLNode&) const = default;

  TXMLNodeKind GetKind() const;
  QString GetName() const;  // as written, with its prefix
  TXMLNode GetParent() const;
  TXMLNode GetFirstChild() const;
  TXMLNode GetNextSibling() const;
  int GetLine() const;  // of the file that it was read from; 0 for a new one

  // The first child element of that name, and all of them; without a name, of any.
  TXMLNode GetElement(QStringView name = {}) const;
  std::vector<TXMLNode> GetElements(QStringView name = {}) const;

  // All text below an element, or what another node holds. Line breaks are CR LF.
  QString GetText() const;

  bool HasAttribute(QStringView name) const;
  QString GetAttribute(QStringView name, const QString& missing = {}) const;
  std::vector<QString> GetAttributeNames() const;  // declarations of namespaces are attributes too

  // By XPath, in document order; an invalid path raises. Prefixes are those declared in the document, and the
  // given ones, written as xmlns:prefix="address".
  TXMLNode SelectNode(const QString& path, const QString& namespaces = {}) const;
  std::vector<TXMLNode> SelectNodes(const QString& path, const QString& namespaces = {}) const;

  // With an indentation step, every element and CDATA section begins a line, unless there is text beside it.
  QString GetXML(int indentStep = 0) const;

  // Characters that XML does not allow become blanks in texts, and raise in names.
  TXMLNode AddElement(QStringView name);
  TXMLNode AddCopy(const TXMLNode& element);  // with all below it, from any document
  void SetText(QStringView text);             // in place of all that the element holds
  void SetCData(QStringView text);            // the same, as a CDATA section
  void SetAttribute(QStringView name, QStringView value);
  void Remove();

 protected:
  explicit TXMLNode(void* node) : FNode(node) {}

  void* FNode = nullptr;
};

// Why a document did not load.
struct TXMLParseError {
  QString Reason = {};
  int Line = 0;  // both count from 1
  int Position = 0;
  QString SourceText = {};  // what stands there
};

// A document, which is the parent of its document element. Any number of threads may read it.
class TXMLDocument : public TXMLNode {
 public:
  // Saved in this encoding, which its declaration names. Without one it has no declaration, and is UTF-8.
  explicit TXMLDocument(const QString& encoding = {});
  TXMLDocument(TXMLDocument&& other) noexcept;
  TXMLDocument& operator=(TXMLDocument&& other) noexcept;
  ~TXMLDocument();

  // Replace the content; a document that does not load is empty. White space alone between two tags is no
  // text, unless xml:space says so or it stands in an xsl:text. Nothing outside of the document is read.
  [[nodiscard]] bool LoadFromFile(const QString& fileName);
  [[nodiscard]] bool LoadFromStream(QIODevice& stream);  // from its position
  [[nodiscard]] bool LoadFromText(QStringView text);
  const TXMLParseError& GetParseError() const { return FParseError; }

  void SaveToFile(const QString& fileName, int indentStep = 0) const;
  void SaveToStream(QIODevice& stream, int indentStep = 0) const;

 private:
  friend class TXSLTemplate;

  bool Load(const QByteArray& bytes, const char* encoding, const QString& fileName = {});
  void Replace(void* document);

  TXMLParseError FParseError;
};

// Documents as other programs like to read them: indented, and declared as standing alone.
class TXMLHelper {
 public:
  static void WriteDocumentToStream(const TXMLDocument& document, QIODevice& stream, const QString& encoding,
                                    bool byteOrderMark);
  static QString WriteDocumentToString(const TXMLDocument& document);
};

QString QuoteForXPath(const QString& text);  // a literal of a path, whatever the text holds

// The declarations of the document element, for SelectNodes. The default one gets the prefix.
QString GetNamespacesFromDocumentRootNode(const TXMLDocument& document, const QString& prefix);

}  // namespace Tarvo
