#include "Utils/Objects/Sets.h"

#include "Utils/Exceptions.h"

namespace Tarvo {

QString TSetUtils::SetToStringKQ(const TEnumInfo& type, quint32 value) {
  QString text = u"["_s;
  for (int i = 0; i < 32; ++i) {
    if ((value >> i & 1) == 0) continue;
    if (text.size() > 1) text += u',';
    text += type.GetValueName(i);
  }
  return text + u']';
}

quint32 TSetUtils::StringToSetKQ(const TEnumInfo& type, QStringView text) {
  const auto separates = [](QChar c) { return c == u' ' || c == u',' || c == u']'; };
  quint32 value = 0;
  qsizetype i = 0;
  while (i < text.size() && (text[i] == u' ' || text[i] == u'[')) ++i;
  while (i < text.size()) {
    const qsizetype begin = i;
    while (i < text.size() && !separates(text[i])) ++i;
    if (i > begin) {
      const int member = type.FindValue(type.GetAlias(text.mid(begin, i - begin).toString()));
      if (member < 0 || member > 31) throw EException(u"Invalid Enum Value!"_s);
      value |= quint32(1) << member;
    }
    while (i < text.size() && separates(text[i])) ++i;
  }
  return value;
}

}  // namespace Tarvo
