#include "Utils/StringList.h"

#include "Utils/Text.h"

namespace Tarvo {

TStringList TStringList::FromText(QStringView text) {
  TStringList list;
  list.SetText(text);
  return list;
}

QString TStringList::GetText() const {
  QString text;
  for (const QString& line : *this) text += line + u"\r\n"_s;
  return text;
}

void TStringList::SetText(QStringView text) {
  clear();
  for (qsizetype i = 0; i < text.size();) {
    qsizetype end = i;
    while (end < text.size() && text[end] != u'\r' && text[end] != u'\n') ++end;
    push_back(text.mid(i, end - i).toString());
    i = end + (text.mid(end, 2) == u"\r\n"_s ? 2 : 1);
  }
}

QString TStringList::Join(QStringView separator) const {
  QString text;
  for (const QString& line : *this) {
    if (&line != data()) text += separator;
    text += line;
  }
  return text;
}

qsizetype TStringList::IndexOf(QStringView item) const {
  for (size_t i = 0; i < size(); ++i)
    if (SameLetters((*this)[i], item)) return qsizetype(i);
  return -1;
}

qsizetype TStringList::IndexOfName(QStringView name) const {
  for (size_t i = 0; i < size(); ++i) {
    const QStringView line = (*this)[i];
    if (line.size() > name.size() && line[name.size()] == u'=' && SameLetters(line.left(name.size()), name))
      return qsizetype(i);
  }
  return -1;
}

QString TStringList::GetValue(QStringView name) const {
  const qsizetype index = IndexOfName(name);
  return index < 0 ? QString() : (*this)[index].mid(name.size() + 1);
}

void TStringList::SetValue(const QString& name, const QString& value) {
  const qsizetype index = IndexOfName(name);
  if (value.isEmpty()) {
    if (index >= 0) erase(begin() + index);
  } else if (index >= 0) {
    (*this)[index] = name + u'=' + value;
  } else {
    push_back(name + u'=' + value);
  }
}

}  // namespace Tarvo
