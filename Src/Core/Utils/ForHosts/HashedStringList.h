// A list of texts for many searches.
#pragma once

#include <optional>
#include <vector>

#include <QString>

#include "Utils/StringList.h"

namespace Tarvo {

// Numbers by their keys. A key may have several; the first one added counts.
class TStringHash {
 public:
  explicit TStringHash(size_t size) : FBuckets(size) {}

  void Add(const QString& key, qsizetype value);
  bool Modify(QStringView key, qsizetype value);  // false when there is no such key
  void Remove(QStringView key);
  void Clear();

  qsizetype Find(QStringView key) const;     // its place in its bucket, or -1
  qsizetype ValueOf(QStringView key) const;  // -1 when there is no such key
  static quint32 HashOf(QStringView key);

 private:
  struct THashItem {
    QString Key;
    qsizetype Value;
  };
  using TBucket = std::vector<THashItem>;

  const TBucket& BucketOf(QStringView key) const { return FBuckets[HashOf(key) % FBuckets.size()]; }
  TBucket& BucketOf(QStringView key) { return FBuckets[HashOf(key) % FBuckets.size()]; }

  std::vector<TBucket> FBuckets;
};

// Finds texts, and lines of the form name=value by their names, through hash tables. The first search after a
// change builds them anew.
class THashedStringList {
 public:
  explicit THashedStringList(bool caseSensitive = false) : FCaseSensitive(caseSensitive) {}

  const TStringList& GetItems() const { return FItems; }
  TStringList& Change();  // for changes made before the next search

  // The first one, or -1.
  qsizetype IndexOf(const QString& item) const;
  qsizetype IndexOfName(const QString& name) const;

 private:
  QString MakeKey(const QString& text) const;

  const bool FCaseSensitive;
  TStringList FItems;
  mutable std::optional<TStringHash> FValues, FNames;
};

// The text before the first "="; without one, the whole text or none.
QString ExtractName(const QString& line, bool allowWholeName);

}  // namespace Tarvo
