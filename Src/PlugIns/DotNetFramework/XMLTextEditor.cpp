#include "PlugIns/DotNetFramework/XMLTextEditor.h"

#include <algorithm>

#include <QBuffer>

#include "Utils/RegularExpression.h"
#include "Utils/ReplaceFile.h"
#include "Utils/Streams.h"
#include "Utils/XML/XMLText.h"

namespace Tarvo {

TXMLTextEditor::TXMLTextEditor(const QString& fileName) : FFileName(fileName) {
  QByteArray bytes = ReadFile(fileName);
  FContent = DecodeText(bytes);
  QBuffer stream(&bytes);
  stream.open(QIODevice::ReadOnly);
  if (!FDocument.LoadFromStream(stream)) throw EException(FDocument.GetParseError().Reason);
}

// The first tag that the function accepts, from a position on. What stands in comments and the like is none.
template <class F>
TXMLTextEditor::TTag TXMLTextEditor::FindTag(qsizetype from, F isIt) const {
  static const TRegularExpression markup(
      uR"(<!--.*?-->|<!\[CDATA\[.*?\]\]>|<\?.*?\?>|<![^\[>]*(?:\[.*?\]\s*)?>|(</?(?:[^>"']|"[^"]*"|'[^']*')*+>))"_s,
      RegExOptions{RegExOption::SingleLine});
  for (TMatch match = markup.Match(FContent.Text, from + 1); match.GetSuccess(); match = match.NextMatch())
    if (const TGroup tag = match.GetGroup(1); tag.GetLength() > 0 && isIt(tag.GetValue()))
      return {tag.GetIndex() - 1, tag.GetLength()};
  throw EException(u"Unable to find an element in the text of "_s + FFileName);
}

// The document has the same elements in the same order as the text has tags that begin one.
TXMLTextEditor::TTag TXMLTextEditor::FindTag(const TXMLNode& element) const {
  const auto elements = FDocument.SelectNodes(u"//*"_s);
  auto left = std::ranges::find(elements, element) - elements.begin();
  return FindTag(0, [&](const QString& tag) { return !tag.startsWith(u"</") && left-- == 0; });
}

void TXMLTextEditor::SetAttribute(const TXMLNode& element, const QString& name, const QString& value) {
  static const TRegularExpression attribute(uR"(([^\s=]+)\s*=\s*("[^"]*"|'[^']*'))"_s);
  const TTag tag = FindTag(element);
  const QString escaped = u'"' + EscapeForXML(value, true, false) + u'"';
  qsizetype end = tag.Begin + 1 + element.GetName().size();
  for (const TMatch& match : attribute.Matches(FContent.Text.mid(tag.Begin, tag.Length))) {
    const TGroup old = match.GetGroup(2);
    if (match.GetGroup(1).GetValue() == name) {
      FContent.Text.replace(tag.Begin + old.GetIndex() - 1, old.GetLength(), escaped);
      return;
    }
    end = tag.Begin + old.GetIndex() - 1 + old.GetLength();
  }
  FContent.Text.insert(end, u' ' + name + u'=' + escaped);
}

void TXMLTextEditor::SetText(const TXMLNode& element, const QString& value) {
  const TTag tag = FindTag(element);
  const qsizetype end = tag.Begin + tag.Length;
  const QString escaped = EscapeForXML(value, false, false);
  if (FContent.Text[end - 2] == u'/') {
    FContent.Text.replace(end - 2, 2, u'>' + escaped + u"</"_s + element.GetName() + u'>');
    return;
  }
  const TTag endTag = FindTag(end, [](const QString&) { return true; });
  FContent.Text.replace(end, endTag.Begin - end, escaped);
}

void TXMLTextEditor::Save() const {
  ReplaceFile(FFileName, EncodeText(FContent.Text, FContent.Encoding, FContent.HasBOM));
}

}  // namespace Tarvo
