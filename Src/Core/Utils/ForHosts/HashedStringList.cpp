#include "Utils/ForHosts/HashedStringList.h"

#include <algorithm>
#include <bit>

#include "Utils/Text.h"

namespace Tarvo {

void TStringHash::Add(const QString& key, qsizetype value) { BucketOf(key).push_back({key, value}); }

bool TStringHash::Modify(QStringView key, qsizetype value) {
  const qsizetype index = Find(key);
  if (index >= 0) BucketOf(key)[index].Value = value;
  return index >= 0;
}

void TStringHash::Remove(QStringView key) {
  const qsizetype index = Find(key);
  if (index >= 0) BucketOf(key).erase(BucketOf(key).begin() + index);
}

void TStringHash::Clear() {
  for (TBucket& bucket : FBuckets) bucket.clear();
}

qsizetype TStringHash::Find(QStringView key) const {
  const TBucket& bucket = BucketOf(key);
  const auto found = std::ranges::find(bucket, key, &THashItem::Key);
  return found == bucket.end() ? -1 : found - bucket.begin();
}

qsizetype TStringHash::ValueOf(QStringView key) const {
  const qsizetype index = Find(key);
  return index < 0 ? -1 : BucketOf(key)[index].Value;
}

quint32 TStringHash::HashOf(QStringView key) {
  quint32 hash = 0;
  for (const QChar c : key) hash = std::rotl(hash, 2) ^ c.unicode();
  return hash;
}

TStringList& THashedStringList::Change() {
  FValues.reset();
  FNames.reset();
  return FItems;
}

qsizetype THashedStringList::IndexOf(const QString& item) const {
  if (!FValues) {
    FValues.emplace(std::max<size_t>(FItems.size(), 256));
    for (const QString& text : FItems) FValues->Add(MakeKey(text), &text - FItems.data());
  }
  return FValues->ValueOf(MakeKey(item));
}

qsizetype THashedStringList::IndexOfName(const QString& name) const {
  if (!FNames) {
    FNames.emplace(std::max<size_t>(FItems.size(), 256));
    for (const QString& text : FItems)
      if (text.contains(u'=')) FNames->Add(MakeKey(ExtractName(text, false)), &text - FItems.data());
  }
  return FNames->ValueOf(MakeKey(name));
}

QString THashedStringList::MakeKey(const QString& text) const {
  return FCaseSensitive ? text : UpperLocale(text);
}

QString ExtractName(const QString& line, bool allowWholeName) {
  const qsizetype equals = line.indexOf(u'=');
  return equals >= 0 ? line.left(equals) : allowWholeName ? line : QString();
}

}  // namespace Tarvo
