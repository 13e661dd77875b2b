#include "Utils/Objects/Strings.h"

#include <algorithm>
#include <array>

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

namespace {

enum class TItemMember { Strings, Values, Names, ValueFromIndex, None };
constexpr std::array<QStringView, 4> ItemMembers = {u"Strings", u"Values", u"Names", u"ValueFromIndex"};

TItemMember FindItemMember(QStringView name) {
  if (name.isEmpty()) return TItemMember::Strings;
  const auto* const found =
      std::ranges::find_if(ItemMembers, [name](QStringView member) { return SameAscii(member, name); });
  return static_cast<TItemMember>(found - ItemMembers.begin());
}

// What an item is called or where it stands. It is found out first: the argument may be the list itself.
struct TItemPlace {
  TItemPlace(TItemMember member, const TVariant& argument) {
    if (member == TItemMember::Values)
      Name = argument.ToText();
    else
      Index = argument.ToInt64();
  }
  QString Name;
  qint64 Index = 0;
};

size_t CheckIndex(qint64 index, size_t count) {
  if (index < 0 || index >= qint64(count)) throw EException(Format(u"List index out of bounds (%d)", index));
  return size_t(index);
}

}  // namespace

void TStrings_Wrapper::Describe(TClass<TStrings_Wrapper, TObject>& c) {
  using T = TStrings_Wrapper;
  c.Property("Text", &T::GetText, &T::SetText);
  c.Property("Count", &T::GetCount);
  c.Property("Delimiter", &T::FDelimiter);
  c.Property("DelimitedText", &T::GetDelimitedText, &T::SetDelimitedText);
  c.Property("CommaText", &T::GetCommaText, &T::SetCommaText);
  c.Property("LineBreak", &T::FLineBreak);
  c.Property("QuoteChar", &T::FQuoteChar);
  c.Property("NameValueSeparator", &T::FSeparator);
  c.Method("Add", &T::Add).Parameters({"value"});
  c.Method("IndexOf", &T::IndexOf).Parameters({"S"});
  c.Method("IndexOfName", &T::IndexOfName).Parameters({"Name"});
  c.Method("Clear", &T::Clear);
  c.Method("Delete", &T::Delete).Parameters({"index"});
  c.Method("Insert", &T::Insert).Parameters({"Index", "S"});
}

template <class F>
auto TStrings_Wrapper::Read(F read) const {
  if (FProperty) return read(TStringList::FromText(FProperty->GetText(*FOwner)));
  const std::scoped_lock lock(FLock);
  return read(std::as_const(FItems));
}

template <class F>
void TStrings_Wrapper::Change(F change) {
  if (!FProperty) {
    const std::scoped_lock lock(FLock);
    return change(FItems);
  }
  TStringList items = TStringList::FromText(FProperty->GetText(*FOwner));
  change(items);
  FProperty->SetText(*FOwner, items.GetText());
}

QString TStrings_Wrapper::GetText() const {
  return Read([this](const TStringList& items) { return items.GetText(FLineBreak); });
}

void TStrings_Wrapper::SetText(const QString& text) {
  Change([&](TStringList& items) { items = TStringList::FromText(text, FLineBreak); });
}

QString TStrings_Wrapper::GetDelimitedText() const {
  return Read([this](const TStringList& items) { return items.GetDelimitedText(FDelimiter, FQuoteChar); });
}

void TStrings_Wrapper::SetDelimitedText(const QString& text) {
  Change([&](TStringList& items) { items.SetDelimitedText(text, FDelimiter, FQuoteChar); });
}

QString TStrings_Wrapper::GetCommaText() const {
  return Read([](const TStringList& items) { return items.GetDelimitedText(); });
}

void TStrings_Wrapper::SetCommaText(const QString& text) {
  Change([&](TStringList& items) { items.SetDelimitedText(text); });
}

qsizetype TStrings_Wrapper::GetCount() const {
  return Read([](const TStringList& items) { return std::ssize(items); });
}

qsizetype TStrings_Wrapper::IndexOf(const QString& value) const {
  return Read([&](const TStringList& items) { return items.IndexOf(value); });
}

qsizetype TStrings_Wrapper::IndexOfName(const QString& name) const {
  return Read([&](const TStringList& items) { return items.IndexOfName(name, FSeparator); });
}

void TStrings_Wrapper::Clear() {
  Change([](TStringList& items) { items.clear(); });
}

void TStrings_Wrapper::Add(const QString& value) {
  Change([&](TStringList& items) { items.push_back(value); });
}

void TStrings_Wrapper::Insert(qsizetype index, const QString& value) {
  Change(
      [&](TStringList& items) { items.insert(items.begin() + CheckIndex(index, items.size() + 1), value); });
}

void TStrings_Wrapper::Delete(qsizetype index) {
  Change([&](TStringList& items) { items.erase(items.begin() + CheckIndex(index, items.size())); });
}

// The members with an index.

TMemberKind TStrings_Wrapper::FindMember(QStringView name) const {
  return FindItemMember(name) != TItemMember::None ? TMemberKind::Method : TObject::FindMember(name);
}

TVariant TStrings_Wrapper::Invoke(QStringView name, std::span<TVariant> arguments) {
  const TItemMember member = FindItemMember(name);
  if (member == TItemMember::None) return TObject::Invoke(name, arguments);
  if (name.isEmpty() && arguments.empty())  // the value of the list itself
    return Read([](const TStringList& items) { return items.GetText(); });
  if (arguments.size() != 1) throw EException(Format(u"%s expects 1 parameter", ItemMembers[size_t(member)]));
  const TItemPlace place(member, arguments[0]);
  return Read([&](const TStringList& items) -> QString {
    if (member == TItemMember::Values) return items.GetValue(place.Name, FSeparator);
    const QString& item = items[CheckIndex(place.Index, items.size())];
    if (member == TItemMember::Strings) return item;
    const qsizetype end = item.indexOf(FSeparator);
    return end < 0 ? QString() : member == TItemMember::Names ? item.first(end) : item.mid(end + 1);
  });
}

void TStrings_Wrapper::Put(QStringView name, std::span<TVariant> arguments) {
  const TItemMember member = FindItemMember(name);
  if (member == TItemMember::None) return TObject::Put(name, arguments);
  if (arguments.size() != 2) throw EException(Format(u"%s is set with 1 index", ItemMembers[size_t(member)]));
  if (member == TItemMember::Names) return;
  const TItemPlace place(member, arguments[0]);
  const QString value = arguments[1].ToText();
  Change([&](TStringList& items) {
    if (member == TItemMember::Values) return items.SetValue(place.Name, value, FSeparator);
    const size_t index = CheckIndex(place.Index, items.size());
    if (member == TItemMember::Strings)
      items[index] = value;
    else if (value.isEmpty())
      items.erase(items.begin() + qsizetype(index));
    else
      items[index] = items[index].section(FSeparator, 0, 0) + FSeparator + value;
  });
}

std::vector<QString> TStrings_Wrapper::GetMemberNames() const {
  std::vector<QString> names = TObject::GetMemberNames();
  for (const QStringView member : ItemMembers) names.push_back(member.toString());
  return names;
}

}  // namespace Tarvo
