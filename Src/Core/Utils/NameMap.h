// A map whose keys are names: found without regard to letter case, kept as they were written.
#pragma once

#include <unordered_map>

#include <QString>

#include "Utils/Text.h"

namespace Tarvo {

struct TNameHash {
  using is_transparent = void;
  size_t operator()(QStringView name) const {
    size_t hash = 14695981039346656037ULL;
    for (const QChar c : name) {
      if (c.isLowSurrogate()) continue;  // upper and lower case of one letter may differ in it
      const char32_t letter = c.unicode();
      hash ^= letter >= 128                      ? QChar::toLower(letter)
              : letter >= U'A' && letter <= U'Z' ? letter + 32
                                                 : letter;
      hash *= 1099511628211ULL;
    }
    return hash;
  }
};

struct TNameEqual {
  using is_transparent = void;
  bool operator()(QStringView left, QStringView right) const { return SameLetters(left, right); }
};

template <class T>
using TNameMap = std::unordered_map<QString, T, TNameHash, TNameEqual>;

// The value under the name, or none.
template <class T>
const T* FindName(const TNameMap<T>& map, QStringView name) {
  const auto found = map.find(name);
  return found == map.end() ? nullptr : &found->second;
}

template <class T>
T* FindName(TNameMap<T>& map, QStringView name) {
  const auto found = map.find(name);
  return found == map.end() ? nullptr : &found->second;
}

}  // namespace Tarvo
