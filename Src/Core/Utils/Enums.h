// Enumerations that know the names of their values, and sets of them.
#pragma once

#include <initializer_list>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include <QString>

#include "Utils/Guarded.h"
#include "Utils/NameMap.h"

namespace Tarvo {

// What is known of one enumeration at run time.
class TEnumInfo {
 public:
  // The signature of a function instantiated with the enumeration and its first values, as the compiler
  // prints it; it holds their names.
  explicit TEnumInfo(std::string_view signature);

  const QString& GetName() const { return FName; }
  std::span<const QString> GetValueNames() const { return FValueNames; }
  QString GetValueName(int value) const;  // empty when there is no such value
  int FindValue(QStringView name) const;  // without regard to letter case; -1 when there is none

  // Old names of values, as older files hold them. An empty new name removes the old one.
  void AddAlias(const QString& oldName, const QString& newName);
  QString GetAlias(const QString& name) const;  // the current name, or the name given

 private:
  QString FName;
  std::vector<QString> FValueNames;
  TGuarded<TNameMap<QString>> FAliases;
};

namespace Detail {

template <class E, E... Values>
constexpr std::string_view EnumSignature() {
  return __PRETTY_FUNCTION__;
}

template <class E, int... Values>
constexpr std::string_view EnumSignature(std::integer_sequence<int, Values...>) {
  return EnumSignature<E, static_cast<E>(Values)...>();
}

}  // namespace Detail

// Values count from 0 without gaps; the names end with the first value that has none, at the latest at 64.
template <class E>
requires std::is_enum_v<E> TEnumInfo& EnumInfo() {
  static TEnumInfo info(Detail::EnumSignature<E>(std::make_integer_sequence<int, 64>()));
  return info;
}

template <class E>
QString EnumName(E value) {
  return EnumInfo<E>().GetValueName(static_cast<int>(value));
}

// A set of the values of an enumeration; bit n stands for value n.
template <class E>
class TSet {
 public:
  constexpr TSet() = default;
  constexpr TSet(std::initializer_list<E> values) {
    for (const E value : values) Include(value);
  }
  static constexpr TSet FromBits(quint32 bits) {
    TSet set;
    set.FBits = bits;
    return set;
  }

  constexpr bool Contains(E value) const { return (FBits & Bit(value)) != 0; }
  constexpr void Include(E value) { FBits |= Bit(value); }
  constexpr void Exclude(E value) { FBits &= ~Bit(value); }
  constexpr bool IsEmpty() const { return FBits == 0; }
  constexpr quint32 GetBits() const { return FBits; }

  constexpr TSet operator|(TSet other) const { return FromBits(FBits | other.FBits); }
  constexpr TSet operator&(TSet other) const { return FromBits(FBits & other.FBits); }
  constexpr TSet operator-(TSet other) const { return FromBits(FBits & ~other.FBits); }
  constexpr bool operator==(const TSet&) const = default;

 private:
  static constexpr quint32 Bit(E value) { return quint32(1) << static_cast<int>(value); }

  quint32 FBits = 0;
};

}  // namespace Tarvo
