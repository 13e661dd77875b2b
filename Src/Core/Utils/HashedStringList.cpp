#include "Utils/HashedStringList.h"

#include "Utils/Text.h"

namespace Tarvo {

namespace {

qsizetype Find(const std::unordered_map<QString, qsizetype>& table, const QString& key) {
  const auto found = table.find(key);
  return found == table.end() ? -1 : found->second;
}

}  // namespace

TStringList& THashedStringList::Change() {
  FValues.reset();
  FNames.reset();
  return FItems;
}

qsizetype THashedStringList::IndexOf(const QString& item) const {
  if (!FValues) {
    FValues.emplace();
    for (const QString& text : FItems) FValues->emplace(MakeKey(text), &text - FItems.data());
  }
  return Find(*FValues, MakeKey(item));
}

qsizetype THashedStringList::IndexOfName(const QString& name) const {
  if (!FNames) {
    FNames.emplace();
    for (const QString& text : FItems)
      if (text.contains(u'=')) FNames->emplace(MakeKey(ExtractName(text, false)), &text - FItems.data());
  }
  return Find(*FNames, MakeKey(name));
}

QString THashedStringList::MakeKey(const QString& text) const {
  return FCaseSensitive ? text : UpperLocale(text);
}

QString ExtractName(const QString& line, bool allowWholeName) {
  const qsizetype equals = line.indexOf(u'=');
  return equals >= 0 ? line.left(equals) : allowWholeName ? line : QString();
}

}  // namespace Tarvo
