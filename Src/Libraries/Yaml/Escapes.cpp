#include "Yaml/Escapes.h"

#include <algorithm>

#include "Utils/Text.h"

namespace Tarvo::Yaml {

QString EscapeCharacter(QChar character, bool forJSON) {
  const auto* const found = std::ranges::find(Escapes, character.unicode(), &TEscape::Character);
  if (found != std::end(Escapes) && (found->IsInJSON || !forJSON)) return u"\\"_s + QChar(found->Name);
  return u"\\u"_s + UpperAscii(QString::number(character.unicode(), 16)).rightJustified(4, u'0');
}

}  // namespace Tarvo::Yaml
