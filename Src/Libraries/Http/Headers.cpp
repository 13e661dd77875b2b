#include "Http/Headers.h"

#include "Utils/StringList.h"
#include "Utils/Text.h"

namespace Tarvo::Http {

namespace {

// Semicolons and blanks separate, but not within quotes, which are taken away.
TStringList SplitItems(const QString& text) {
  TStringList items(1);
  bool isQuoted = false;
  for (qsizetype i = 0; i < text.size(); ++i) {
    const QChar c = text[i];
    if (isQuoted && c == u'\\' && text.mid(i + 1, 1) == u"\"")
      items.back() += text[++i];
    else if (c == u'"')
      isQuoted = !isQuoted;
    else if (!isQuoted && (c == u';' || c.isSpace()))
      items.emplace_back();
    else
      items.back() += c;
  }
  return items;
}

QString WithoutFolder(const QString& path) {
  const QString name = path.mid(std::max(path.lastIndexOf(u'/'), path.lastIndexOf(u'\\')) + 1);
  return name == u"." || name == u".." ? QString() : name;
}

}  // namespace

TContentDisposition::TContentDisposition(const QString& headerValue) {
  const TStringList items = SplitItems(headerValue);
  FDisposition = items[0];
  FFileName = WithoutFolder(items.GetValue(u"filename"));
}

}  // namespace Tarvo::Http
