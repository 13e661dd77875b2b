#include "Utils/XML/XMLText.h"

#include <algorithm>
#include <span>

#include "Utils/Text.h"

namespace Tarvo {

namespace {

struct TEntity {
  QChar Character;
  QStringView Text;
};
constexpr TEntity Entities[] = {
    {u'&', u"&amp;"}, {u'<', u"&lt;"}, {u'>', u"&gt;"}, {u'\'', u"&#39;"}, {u'"', u"&quot;"}};

// "]]>" becomes "]>". What is left of "]]]>" must not end the section either.
QString WithoutCDataEnd(const QString& text) {
  if (!text.contains(u"]]>")) return text;
  QString result;
  for (const QChar c : text) {
    if (c == u'>')
      while (result.endsWith(u"]]")) result.chop(1);
    result += c;
  }
  return result;
}

}  // namespace

bool IsXMLCharacter(QChar character) {
  const char16_t c = character.unicode();
  return c >= u' ' ? c <= 0xFFFD : c == u'\t' || c == u'\n' || c == u'\r';
}

QString StripInvalidXML(const QString& text) {
  if (std::ranges::all_of(text, IsXMLCharacter)) return text;
  QString result = text;
  std::ranges::replace_if(result, std::not_fn(IsXMLCharacter), u' ');
  return result;
}

QString EscapeForXML(const QString& text, bool escapeQuotes, bool forCData) {
  const QString valid = StripInvalidXML(text);
  if (forCData) return WithoutCDataEnd(valid);
  const std::span entities(Entities, escapeQuotes ? 5 : 3);
  const auto findEntity = [&](QChar c) { return std::ranges::find(entities, c, &TEntity::Character); };
  if (std::ranges::all_of(valid, [&](QChar c) { return findEntity(c) == entities.end(); })) return valid;
  QString result;
  for (const QChar c : valid) {
    const auto entity = findEntity(c);
    if (entity == entities.end())
      result += c;
    else
      result += entity->Text;
  }
  return result;
}

QString UnEscapeForXML(const QString& text) {
  if (!text.contains(u'&')) return NormaliseLineBreaks(text);
  QString result;
  QStringView rest = text;
  for (qsizetype start; (start = rest.indexOf(u'&')) >= 0;) {
    result += rest.first(start);
    rest = rest.sliced(start);
    const auto entity =
        std::ranges::find_if(Entities, [&](const TEntity& e) { return rest.startsWith(e.Text); });
    const bool isFound = entity != std::end(Entities);
    result += isFound ? entity->Character : u'&';
    rest = rest.sliced(isFound ? entity->Text.size() : 1);
  }
  return NormaliseLineBreaks(result += rest);
}

QString NormaliseLineBreaks(const QString& text) {
  QString result;
  qsizetype done = 0;
  for (qsizetype at = -1; (at = text.indexOf(u'\n', at + 1)) >= 0;) {
    if (at > 0 && text[at - 1] == u'\r') continue;
    if (result.isEmpty()) result.reserve(text.size() + text.size() / 16 + 8);
    result += QStringView(text).sliced(done, at - done);
    result += u'\r';
    done = at;
  }
  return result.isEmpty() ? text : result += QStringView(text).sliced(done);
}

}  // namespace Tarvo
