// A list of texts for many searches.
#pragma once

#include <optional>
#include <unordered_map>

#include <QString>

#include "Utils/StringList.h"

namespace Tarvo {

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
  using TTable = std::unordered_map<QString, qsizetype>;

  QString MakeKey(const QString& text) const;

  const bool FCaseSensitive;
  TStringList FItems;
  mutable std::optional<TTable> FValues, FNames;
};

// The text before the first "="; without one, the whole text or none.
QString ExtractName(const QString& line, bool allowWholeName);

}  // namespace Tarvo
