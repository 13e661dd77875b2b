/*
 * Wraps a libxml2 tree in nodes that are bare pointers and a document that owns the tree. Loading
 * sends bytes through Parse, then CleanUp drops blank texts and refuses deep nesting, and the
 * result takes the place of the old tree. Reading and XPath searches walk the tree directly, and
 * edits change it in place. Saving hands it to SerializeXML, whose pieces go to a string or an
 * encoded stream. Nodes point into the tree, so those taken before a load must not be used after
 * it.
 */
#include "Utils/XML/XML.h"

#include <algorithm>
#include <limits>
#include <mutex>

#include <QUrl>
#include <libxml/SAX2.h>
#include <libxml/parser.h>
#include <libxml/parserInternals.h>
#include <libxml/xpath.h>
#include <libxml/xpathInternals.h>

#include "Utils/Encodings.h"
#include "Utils/Exceptions.h"
#include "Utils/Path.h"
#include "Utils/ReplaceFile.h"
#include "Utils/Streams.h"
#include "Utils/StringList.h"
#include "Utils/Text.h"
#include "Utils/XML/XMLSerializer.h"
#include "Utils/XML/XMLText.h"

namespace Tarvo {

namespace {

// So deep a nesting is an attack or an accident, and would end the stack of those who walk through it.
constexpr int MaximumDepth = 1000;

// The library's values for a document's "standalone".
constexpr int Standalone = 1;
// xmlNewDoc sets this value as well, so a document built from nothing is written without a
// declaration unless its constructor got an encoding.
constexpr int NoDeclaration = -1;
constexpr int OnlyDeclared = -2;

// The overloads pick the library function that fits the pointer, so one deleter serves every
// TOwned here. unique_ptr does not call it for null.
struct TFree {
  void operator()(xmlChar* text) const { xmlFree(text); }
  void operator()(xmlDoc* document) const { xmlFreeDoc(document); }
  void operator()(xmlParserCtxt* parser) const { xmlFreeParserCtxt(parser); }
  void operator()(xmlXPathContext* context) const { xmlXPathFreeContext(context); }
  void operator()(xmlXPathObject* object) const { xmlXPathFreeObject(object); }
};
template <class T>
using TOwned = std::unique_ptr<T, TFree>;

// A document may stand here too: xmlDoc begins with the same fields as xmlNode, from its type to
// its doc pointer, which leads back to itself. Check the type before using any field behind those.
xmlNode* Tree(void* node) { return static_cast<xmlNode*>(node); }
const xmlChar* XmlChars(const QByteArray& text) { return reinterpret_cast<const xmlChar*>(text.constData()); }

// A text may begin with U+FEFF, which Qt would drop.
QString ToText(const xmlChar* text) {
  // U+FEFF is EF BB BF in UTF-8. Other characters that begin with EF also take the DecodeText way,
  // which costs time but does not change the text.
  const bool mayHaveMark = text && *text == 0xEF;
  return mayHaveMark ? DecodeText(Chars(text), TTextEncoding::Utf8) : QString::fromUtf8(Chars(text));
}

QByteArray ToXml(QStringView text) {
  // Text that is valid throughout, the usual case, is converted without a QString copy.
  if (std::ranges::all_of(text, IsXMLCharacter)) return text.toUtf8();
  return StripInvalidXML(text.toString()).toUtf8();
}

// An NCName has no colon, so "a:b" raises, as does an empty name. The zero character is looked for
// separately because the library would stop there and accept "ab" for the whole name.
QByteArray ToXmlName(QStringView name) {
  const QByteArray result = name.toUtf8();
  if (result.contains('\0') || xmlValidateNCName(XmlChars(result), 0) != 0)
    throw EException(u"\""_s + name.toString() + u"\" is not a valid XML name"_s);
  return result;
}

QString QualifiedName(const xmlNs* space, const xmlChar* name) {
  return space && space->prefix ? ToText(space->prefix) + u':' + ToText(name) : ToText(name);
}

// Compares the prefix as written and not the address of the namespace. An element in a default
// namespace has no prefix, so it is found by its plain name, and that comparison builds no
// QString.
bool IsNamed(const xmlNs* space, const xmlChar* name, QStringView expected) {
  if (space && space->prefix) return QualifiedName(space, name) == expected;
  return QAnyStringView::equal(QUtf8StringView(Chars(name)), expected);
}

bool IsElement(const xmlNode* node) { return node && node->type == XML_ELEMENT_NODE; }
bool IsDocument(const xmlNode* node) { return node && node->type == XML_DOCUMENT_NODE; }

// An element holds any number of others, a document one.
void CheckPlace(const xmlNode* parent) {
  // Comments and processing instructions beside the document element do not take its place, since
  // only an element counts as the root.
  const bool isFree = IsElement(parent) || (IsDocument(parent) && !xmlDocGetRootElement(parent->doc));
  Assert(isFree, "There is no place for this XML element");
}

// Begins with the given node itself; to go on behind a match, pass its next sibling. An empty name
// matches any element.
xmlNode* FindElement(xmlNode* node, QStringView name) {
  while (node && !(IsElement(node) && (name.isEmpty() || IsNamed(node->ns, node->name, name))))
    node = node->next;
  return node;
}

// A declared namespace can be read as an attribute of this name.
QString GetDeclaredName(const xmlNs& space) {
  return space.prefix ? u"xmlns:"_s + ToText(space.prefix) : u"xmlns"_s;
}

// The library keeps declarations in nsDef, apart from the other attributes, so FindAttribute does
// not see them.
const xmlNs* FindDeclaration(const xmlNode* element, QStringView name) {
  if (!name.startsWith(u"xmlns")) return nullptr;
  for (const xmlNs* space = element->nsDef; space; space = space->next)
    if (name == GetDeclaredName(*space)) return space;
  return nullptr;
}

const xmlAttr* FindAttribute(const xmlNode* element, QStringView name) {
  const xmlAttr* attribute = element->properties;
  while (attribute && !IsNamed(attribute->ns, attribute->name, name)) attribute = attribute->next;
  return attribute;
}

// The node behind this one in document order, or none at the end of the document.
xmlNode* NextInDocument(xmlNode* node, int& depth) {
  // Only elements are entered. What lies below a document type or an entity reference is passed
  // over.
  if (IsElement(node) && node->children) {
    ++depth;
    return node->children;
  }
  // Climbs until an ancestor has a sibling, lowering the depth by one for each level. The document
  // has neither sibling nor parent, so the climb ends there with null.
  while (node && !node->next) {
    --depth;
    node = node->parent;
  }
  return node ? node->next : nullptr;
}

// Where white space alone is a text.
bool KeepsWhiteSpace(const xmlNode* parent) {
  constexpr auto Xslt = "http://www.w3.org/1999/XSL/Transform";
  if (parent->ns && qstrcmp(Chars(parent->ns->href), Xslt) == 0 && qstrcmp(Chars(parent->name), "text") == 0)
    return true;
  // The library looks for the nearest xml:space on this element and its ancestors. It answers 1
  // for "preserve", 0 for "default" and -1 for none.
  return xmlNodeGetSpacePreserve(parent) == 1;
}

// Removes white space between tags. Answers the first element that is nested too deep.
const xmlNode* CleanUp(xmlDoc* document) {
  // Children of the document are at depth 1, so depth 1000 still passes, and anything at depth
  // 1001, be it an element or a text, ends the walk.
  int depth = 1;
  xmlNode* next = nullptr;
  for (xmlNode* node = document->children; node; node = next) {
    if (depth > MaximumDepth) return node;
    // The next node is found before this one may be freed, as its links go with it.
    next = NextInDocument(node, depth);
    if (node->type == XML_TEXT_NODE && xmlIsBlankNode(node) && !KeepsWhiteSpace(node->parent)) {
      xmlUnlinkNode(node);
      xmlFreeNode(node);
    }
  }
  return nullptr;
}

QByteArray GetDeclaration(int standalone, const QByteArray& encoding) {
  // A document that was read without a declaration is written without one. OnlyDeclared leaves out
  // just the standalone part, and 0 gives "no".
  if (standalone == NoDeclaration) return {};
  QByteArray declaration = "<?xml version=\"1.0\"";
  if (!encoding.isEmpty()) declaration += " encoding=\"" + encoding + '"';
  if (standalone != OnlyDeclared)
    declaration += standalone == Standalone ? " standalone=\"yes\"" : " standalone=\"no\"";
  return declaration + "?>\r\n";
}

// The part of a line that an error message can show.
QString GetSourceText(const QString& text, int line, int position) {
  const TStringList lines = TStringList::FromText(text);
  // An error that knows no line has 0 here and gets no source text.
  if (line < 1 || size_t(line) > lines.size()) return {};
  constexpr int Reach = 100;
  // Position 250 shows 200 characters from index 150; position 30 begins at 0.
  return lines[line - 1].mid(std::max(0, position - Reach), 2 * Reach);
}

// Most white space between tags never becomes a node; CleanUp removes the rest. The parser also calls this
// for blanks before a CR LF, which may begin a text.
void SkipWhiteSpace(void* context, const xmlChar* text, int size) {
  // The cursor is already behind the blanks. Before a tag they are dropped; before anything else
  // they are passed on as the beginning of a text.
  if (*static_cast<xmlParserCtxt*>(context)->input->cur != '<') xmlSAX2Characters(context, text, size);
}

// The parser keeps its errors, and would print some as well.
void IgnoreMessage(void*, const char*, ...) {}

// Style sheets find by it what is beside them. The name of a folder may have signs such as "#".
QByteArray ToAddress(const QString& fileName) {
  // A slash stays, while a blank becomes %20 and "#" becomes %23. Left as it is, "#" would cut the
  // address off, as the start of a fragment.
  return QUrl::toPercentEncoding(ToHostPath(fileName), "/!$&'()*+,;=:@");
}

// Answers a document that has been through CleanUp, or null with the error filled in. A null
// encoding lets the library detect it from the byte order mark or the declaration.
TOwned<xmlDoc> Parse(const QByteArray& bytes, const char* encoding, const QByteArray& address,
                     TXMLParseError& error) {
  // The library takes the size as an int, so a larger one would not survive the cast below.
  if (bytes.size() > std::numeric_limits<int>::max()) {
    error.Reason = u"The document is too large"_s;
    return {};
  }
  xmlSetGenericErrorFunc(nullptr, IgnoreMessage);  // of this thread
  const TOwned<xmlParserCtxt> parser(xmlNewParserCtxt());
  parser->sax->ignorableWhitespace = SkipWhiteSpace;
  // Without entities no document can name a file, or grow beyond its size.
  parser->sax->entityDecl = [](void*, const xmlChar*, int, const xmlChar*, const xmlChar*, xmlChar*) {};
  // NOENT puts the text of references into the tree. HUGE raises the library's own limits, which
  // is why CleanUp has to count the depth. BIG_LINES allows line numbers above 65535. IGNORE_ENC
  // lets the given encoding win over the declared one.
  const int options = XML_PARSE_NOENT | XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING |
                      XML_PARSE_HUGE | XML_PARSE_COMPACT | XML_PARSE_BIG_LINES |
                      (encoding ? XML_PARSE_IGNORE_ENC : 0);
  TOwned<xmlDoc> document(xmlCtxtReadMemory(parser.get(), bytes.data(), int(bytes.size()),
                                            address.isEmpty() ? nullptr : address.data(), encoding, options));
  if (!document) {
    // The library ends its messages with a line break, hence the trimming, and keeps the column in
    // int2.
    const xmlError& found = parser->lastError;
    error = {QString::fromUtf8(found.message).trimmed(), found.line, found.int2, {}};
  } else if (const xmlNode* element = CleanUp(document.get())) {
    // The line is read while the element still exists; the reset below frees it with its document.
    error = {u"The elements are nested too deep"_s, int(xmlGetLineNo(element)), 1, {}};
    document.reset();
  }
  return document;
}

// Goes child by child because GetXML of the document itself would put its own declaration in
// front, and the callers write a different one.
QString GetIndentedText(const TXMLDocument& document) {
  QString text;
  for (TXMLNode node = document.GetFirstChild(); node; node = node.GetNextSibling())
    text += node.GetXML(2) + u"\r\n"_s;
  return text;
}

// Walks outwards from the element, and a prefix that is already known stays as it is, so the
// innermost declaration wins. Default namespaces are left out, since XPath has no way to name them
// without a prefix.
void RegisterNamespaces(xmlXPathContext& context, const xmlNode* element) {
  for (; IsElement(element); element = element->parent)
    for (const xmlNs* space = element->nsDef; space; space = space->next)
      if (space->prefix && !xmlXPathNsLookup(&context, space->prefix))
        xmlXPathRegisterNs(&context, space->prefix, space->href);
}

}  // namespace

TXMLNodeKind TXMLNode::GetKind() const {
  // No node is treated like a document, and both are Other.
  switch (FNode ? Tree(FNode)->type : XML_DOCUMENT_NODE) {
    case XML_ELEMENT_NODE:
      return TXMLNodeKind::Element;
    case XML_TEXT_NODE:
      return TXMLNodeKind::Text;
    case XML_CDATA_SECTION_NODE:
      return TXMLNodeKind::CData;
    default:
      return TXMLNodeKind::Other;
  }
}

QString TXMLNode::GetName() const {
  return IsElement(Tree(FNode)) ? QualifiedName(Tree(FNode)->ns, Tree(FNode)->name) : QString();
}

TXMLNode TXMLNode::GetParent() const { return TXMLNode(FNode ? Tree(FNode)->parent : nullptr); }
TXMLNode TXMLNode::GetFirstChild() const { return TXMLNode(FNode ? Tree(FNode)->children : nullptr); }
TXMLNode TXMLNode::GetNextSibling() const { return TXMLNode(FNode ? Tree(FNode)->next : nullptr); }

int TXMLNode::GetLine() const { return FNode ? int(xmlGetLineNo(Tree(FNode))) : 0; }

TXMLNode TXMLNode::GetElement(QStringView name) const {
  return TXMLNode(FNode ? FindElement(Tree(FNode)->children, name) : nullptr);
}

std::vector<TXMLNode> TXMLNode::GetElements(QStringView name) const {
  std::vector<TXMLNode> elements;
  // The search resumes at the sibling behind each match; resuming at the match would find it again
  // for ever.
  for (xmlNode* node = Tree(GetElement(name).FNode); node; node = FindElement(node->next, name))
    elements.push_back(TXMLNode(node));
  return elements;
}

QString TXMLNode::GetText() const {
  if (!FNode) return {};
  const xmlNode* node = Tree(FNode);
  if (IsElement(node) && node->children && !node->children->next) node = node->children;
  // A single text is read where it stands. Mixed or nested content is gathered by the library into
  // a new string, which has to be freed.
  if (node->type == XML_TEXT_NODE || node->type == XML_CDATA_SECTION_NODE)
    return NormaliseLineBreaks(ToText(node->content));
  const TOwned<xmlChar> text(xmlNodeGetContent(node));
  return NormaliseLineBreaks(ToText(text.get()));
}

bool TXMLNode::HasAttribute(QStringView name) const {
  return IsElement(Tree(FNode)) && (FindAttribute(Tree(FNode), name) || FindDeclaration(Tree(FNode), name));
}

QString TXMLNode::GetAttribute(QStringView name, const QString& missing) const {
  if (!IsElement(Tree(FNode))) return missing;
  // An attribute that is present but empty gives an empty text, not the missing value.
  if (const xmlAttr* attribute = FindAttribute(Tree(FNode), name)) {
    const TOwned<xmlChar> text(xmlNodeListGetString(attribute->doc, attribute->children, 1));
    return ToText(text.get());
  }
  const xmlNs* declaration = FindDeclaration(Tree(FNode), name);
  return declaration ? ToText(declaration->href) : missing;
}

std::vector<QString> TXMLNode::GetAttributeNames() const {
  std::vector<QString> names;
  if (!IsElement(Tree(FNode))) return names;
  // Declarations come first, then the other attributes. GetAttribute understands the names of both
  // kinds.
  for (const xmlNs* space = Tree(FNode)->nsDef; space; space = space->next)
    names.push_back(GetDeclaredName(*space));
  for (const xmlAttr* attribute = Tree(FNode)->properties; attribute; attribute = attribute->next)
    names.push_back(QualifiedName(attribute->ns, attribute->name));
  return names;
}

TXMLNode TXMLNode::SelectNode(const QString& path, const QString& namespaces) const {
  const std::vector<TXMLNode> nodes = SelectNodes(path, namespaces);
  return nodes.empty() ? TXMLNode() : nodes.front();
}

// A relative path starts at this node, an absolute one at its document. Given namespaces are
// registered before those of the document, so they win where both use a prefix.
std::vector<TXMLNode> TXMLNode::SelectNodes(const QString& path, const QString& namespaces) const {
  if (!FNode) return {};
  xmlNode* node = Tree(FNode);
  const TOwned<xmlXPathContext> context(xmlXPathNewContext(node->doc));
  context->node = node;
  context->error = [](void*, xmlError*) {};  // kept in the context, and not printed
  if (!namespaces.isEmpty()) {
    // The declarations are parsed as attributes of a small element, so the parser checks and
    // unescapes them. The context copies what it registers, so this document may go at the end of
    // the block.
    TXMLDocument declarations;
    if (!declarations.LoadFromText(u"<a "_s + namespaces + u"/>"_s))
      throw EException(u"Invalid namespaces : "_s + namespaces);
    RegisterNamespaces(*context, Tree(declarations.GetElement().FNode));
  }
  // A document has no declarations of its own, so those of its document element are used.
  RegisterNamespaces(*context, IsDocument(node) ? xmlDocGetRootElement(node->doc) : node);

  const TOwned<xmlXPathObject> found(xmlXPathEval(XmlChars(path.toUtf8()), context.get()));
  // A valid expression that gives a number, text or boolean, such as count(a), raises here too.
  if (!found || found->type != XPATH_NODESET) throw EException(u"Invalid XPath expression : "_s + path);
  std::vector<TXMLNode> nodes;
  // A search without a match may have no node set at all, for which the length is 0.
  for (int i = 0; i < xmlXPathNodeSetGetLength(found->nodesetval); ++i) {
    xmlNode* item = found->nodesetval->nodeTab[i];
    if (item->type != XML_NAMESPACE_DECL) nodes.push_back(TXMLNode(item));  // those end with the search
  }
  return nodes;
}

QString TXMLNode::GetXML(int indentStep) const {
  if (!FNode) return {};
  QString text;
  // The declaration names no encoding, because a QString has none that a reader could use.
  if (IsDocument(Tree(FNode))) text = QString::fromLatin1(GetDeclaration(Tree(FNode)->doc->standalone, {}));
  // The serializer hands over pieces only between nodes, so none ends within a character and each
  // can be decoded alone.
  SerializeXML(Tree(FNode), indentStep,
               [&](const QByteArray& piece) { text += DecodeText(piece, TTextEncoding::Utf8); });
  return text;
}

TXMLNode TXMLNode::AddElement(QStringView name) {
  xmlNode* parent = Tree(FNode);
  CheckPlace(parent);
  // The new element joins the default namespace in force at its parent. Without one it has none,
  // as has the first element of a document.
  xmlNs* space = IsElement(parent) ? xmlSearchNs(parent->doc, parent, nullptr) : nullptr;
  return TXMLNode(xmlAddChild(parent, xmlNewDocNode(parent->doc, space, XmlChars(ToXmlName(name)), nullptr)));
}

TXMLNode TXMLNode::AddCopy(const TXMLNode& element) {
  xmlNode* parent = Tree(FNode);
  CheckPlace(parent);
  Assert(IsElement(Tree(element.FNode)), "Only XML elements are copied");
  // The 1 asks for a deep copy, with attributes and children, made for the target document and
  // independent of the source.
  xmlNode* copy = xmlAddChild(parent, xmlDocCopyNode(Tree(element.FNode), parent->doc, 1));
  // The copy may use namespaces that were declared above the source; this makes sure that they are
  // declared at the new place.
  xmlReconciliateNs(parent->doc, copy);
  return TXMLNode(copy);
}

void TXMLNode::SetText(QStringView text) {
  // White space alone would not come back from a file.
  if (!text.isEmpty() && text.trimmed().isEmpty()) return SetCData(text);
  xmlNode* element = Tree(FNode);
  Assert(IsElement(element), "Only an XML element takes a text");
  // Nodes that pointed to the old content are invalid from here on. Both ends of the child list
  // are cleared, since xmlAddChild appends by means of last.
  xmlFreeNodeList(std::exchange(element->children, nullptr));
  element->last = nullptr;
  if (!text.isEmpty()) xmlAddChild(element, xmlNewDocText(element->doc, XmlChars(ToXml(text))));
}

void TXMLNode::SetCData(QStringView text) {
  // Empties the element and checks that it is one. An empty text does not lead SetText back here,
  // so the two cannot call each other endlessly.
  SetText({});
  const QByteArray content = ToXml(text);
  xmlAddChild(Tree(FNode), xmlNewCDataBlock(Tree(FNode)->doc, XmlChars(content), int(content.size())));
}

void TXMLNode::SetAttribute(QStringView name, QStringView value) {
  Assert(IsElement(Tree(FNode)), "Only an XML element has attributes");
  // Replaces the value if the attribute exists. A prefixed name raises in ToXmlName, so no
  // namespace is needed.
  xmlSetNsProp(Tree(FNode), nullptr, XmlChars(ToXmlName(name)), XmlChars(ToXml(value)));
}

void TXMLNode::Remove() {
  Assert(!IsDocument(Tree(FNode)), "An XML document is no part of another");
  // This node becomes none, but copies of it and nodes below it still hold the freed addresses.
  // Removing none does nothing.
  xmlNode* node = Tree(std::exchange(FNode, nullptr));
  xmlUnlinkNode(node);
  xmlFreeNode(node);
}

TXMLDocument::TXMLDocument(const QString& encoding) {
  static std::once_flag prepared;  // several threads may need the library, but only one may prepare it
  std::call_once(prepared, xmlInitParser);
  Replace(xmlNewDoc(nullptr));
  if (encoding.isEmpty()) return;
  // The library frees this string with the document, so it must be a copy from the library's
  // allocator.
  Tree(FNode)->doc->encoding = xmlStrdup(XmlChars(encoding.toUtf8()));
  Tree(FNode)->doc->standalone = OnlyDeclared;
}

// The other document is left as none, so its destructor frees nothing. Loading gives it a tree
// again.
TXMLDocument::TXMLDocument(TXMLDocument&& other) noexcept
    : TXMLNode(std::exchange(other.FNode, nullptr)), FParseError(std::move(other.FParseError)) {}

// After the swap the old tree belongs to the other document and is freed with it. Assigning a
// document to itself changes nothing.
TXMLDocument& TXMLDocument::operator=(TXMLDocument&& other) noexcept {
  std::swap(FNode, other.FNode);
  std::swap(FParseError, other.FParseError);
  return *this;
}

TXMLDocument::~TXMLDocument() { Replace(nullptr); }

// Takes over the given tree and frees the one held before. Null is allowed on either side.
void TXMLDocument::Replace(void* document) {
  if (void* old = std::exchange(FNode, document)) xmlFreeDoc(static_cast<xmlDoc*>(old));
}

bool TXMLDocument::Load(const QByteArray& bytes, const char* encoding, const QString& fileName) {
  FParseError = {};
  TOwned<xmlDoc> document = Parse(bytes, encoding, ToAddress(fileName), FParseError);
  // Kept in a variable because release empties the pointer.
  const bool isLoaded = document != nullptr;
  if (!isLoaded)
    FParseError.SourceText = GetSourceText(DecodeText(bytes).Text, FParseError.Line, FParseError.Position);
  // A failed load leaves a new empty document and not null, so elements can be added to it at
  // once.
  Replace(isLoaded ? document.release() : xmlNewDoc(nullptr));
  return isLoaded;
}

bool TXMLDocument::LoadFromFile(const QString& fileName) {
  try {
    return Load(ReadFile(fileName), nullptr, fileName);
  } catch (const EException& error) {
    // A file that cannot be read has the same effect as one that does not parse: the old content
    // goes, and the error has a reason but no line.
    Replace(xmlNewDoc(nullptr));
    FParseError = {.Reason = error.GetMessage()};
    return false;
  }
}

bool TXMLDocument::LoadFromStream(QIODevice& stream) { return Load(ReadBytes(stream), nullptr); }
// The text is UTF-8 by now, whatever its declaration says, so the encoding is given and the
// declared one ignored.
bool TXMLDocument::LoadFromText(QStringView text) { return Load(text.toUtf8(), "UTF-8"); }

void TXMLDocument::SaveToFile(const QString& fileName, int indentStep) const {
  TReplacedFile file(fileName);
  SaveToStream(file.GetStream(), indentStep);
  // Reached only when everything was written; an exception on the way skips the commit.
  file.Commit();
}

void TXMLDocument::SaveToStream(QIODevice& stream, int indentStep) const {
  const xmlDoc& document = *Tree(FNode)->doc;
  const QByteArray encoding = Chars(document.encoding);
  // UTF-16 gets a byte order mark, by which a reader learns the order of the bytes. Other
  // encodings get none here.
  TEncodedStream output(stream, encoding, encoding.toUpper() == "UTF-16");
  output.Write(GetDeclaration(document.standalone, encoding));
  SerializeXML(Tree(FNode), indentStep, [&](const QByteArray& piece) { output.Write(piece); });
}

void TXMLHelper::WriteDocumentToStream(const TXMLDocument& document, QIODevice& stream,
                                       const QString& encoding, bool byteOrderMark) {
  // The given encoding is used and declared, whatever the document itself names.
  const QByteArray name = encoding.isEmpty() ? "UTF-8" : encoding.toLatin1();
  TEncodedStream output(stream, name, byteOrderMark);
  output.Write(GetDeclaration(Standalone, name) + GetIndentedText(document).toUtf8());
}

QString TXMLHelper::WriteDocumentToString(const TXMLDocument& document) {
  return QString::fromLatin1(GetDeclaration(Standalone, {})) + GetIndentedText(document);
}

QString QuoteForXPath(const QString& text) {
  // Text such as it's needs no more than this. For a"b the line below gives concat("a", '"', "b"),
  // a separate literal for each quotation mark.
  if (!text.contains(u'"')) return u'"' + text + u'"';
  // No literal holds both quotation marks.
  return u"concat(\""_s + QString(text).replace(u"\""_s, u"\", '\"', \""_s) + u"\")"_s;
}

// With the prefix p, a default declaration xmlns becomes xmlns:p, because XPath needs a prefix to
// reach its elements. Values are escaped again, as SelectNodes parses the result. Without a
// document element the result is empty.
QString GetNamespacesFromDocumentRootNode(const TXMLDocument& document, const QString& prefix) {
  const TXMLNode root = document.GetElement();
  QString namespaces;
  for (const QString& name : root.GetAttributeNames())
    if (name.startsWith(u"xmlns"))
      namespaces += (name == u"xmlns" ? name + u':' + prefix : name) + u"=\""_s +
                    EscapeForXML(root.GetAttribute(name), true, false) + u"\" "_s;
  return namespaces;
}

}  // namespace Tarvo
