// A list of texts that hold objects.
#pragma once

#include <algorithm>
#include <memory>

#include "Utils/Exceptions.h"
#include "Utils/StringList.h"

namespace Tarvo {

// Texts in order, each of which may hold an object, most often the one that it names. An index that does not
// exist raises EException. Texts are found without regard to letter case, objects by identity.
template <class T>
class TInterfacedStringList {
 public:
  struct TItem {
    QString Text;
    std::shared_ptr<T> Object;
  };

  qsizetype GetCount() const { return std::ssize(FItems); }
  auto begin() const { return FItems.begin(); }
  auto end() const { return FItems.end(); }

  const QString& GetString(qsizetype index) const { return FItems[Check(index)].Text; }
  void SetString(qsizetype index, const QString& value) { FItems[Check(index)].Text = value; }
  const std::shared_ptr<T>& GetObject(qsizetype index) const { return FItems[Check(index)].Object; }
  void SetObject(qsizetype index, std::shared_ptr<T> value) {
    FItems[Check(index)].Object = std::move(value);
  }

  QString GetText() const;  // every text ended by CR LF
  void SetText(QStringView text);

  // Both answer the index.
  qsizetype Add(const QString& text) { return AddObject(text, nullptr); }
  qsizetype AddObject(const QString& text, std::shared_ptr<T> object);
  void Insert(qsizetype index, const QString& text) { InsertObject(index, text, nullptr); }
  void InsertObject(qsizetype index, const QString& text, std::shared_ptr<T> object);

  void Clear() { FItems.clear(); }
  void Delete(qsizetype index);  // an index that does not exist changes nothing
  void Remove(const std::shared_ptr<T>& object) { Delete(IndexOfObject(object)); }
  void Exchange(qsizetype index1, qsizetype index2) {
    std::swap(FItems[Check(index1)], FItems[Check(index2)]);
  }
  void Move(qsizetype from, qsizetype to);

  // The first one, or -1.
  qsizetype IndexOf(QStringView text) const;
  qsizetype IndexOfName(QStringView name) const;  // of a text name=value
  qsizetype IndexOfObject(const std::shared_ptr<T>& object) const;

  void Sort();
  // Whether a sorted list has the text, and the index where it stands or belongs.
  bool Find(QStringView text, qsizetype& index) const;

 private:
  static bool Precedes(QStringView left, QStringView right) { return CompareLetters(left, right) < 0; }

  size_t Check(qsizetype index) const {
    if (index < 0 || index >= GetCount()) throw EException(Format(u"The list has no item %d", index));
    return size_t(index);
  }

  template <class F>
  qsizetype IndexWhere(F condition) const {
    const auto found = std::ranges::find_if(FItems, condition);
    return found == FItems.end() ? -1 : found - FItems.begin();
  }

  std::vector<TItem> FItems;
};

template <class T>
QString TInterfacedStringList<T>::GetText() const {
  TStringList texts;
  for (const TItem& item : FItems) texts.push_back(item.Text);
  return texts.GetText();
}

template <class T>
void TInterfacedStringList<T>::SetText(QStringView text) {
  Clear();
  for (const QString& line : TStringList::FromText(text)) Add(line);
}

template <class T>
qsizetype TInterfacedStringList<T>::AddObject(const QString& text, std::shared_ptr<T> object) {
  FItems.push_back({text, std::move(object)});
  return GetCount() - 1;
}

template <class T>
void TInterfacedStringList<T>::InsertObject(qsizetype index, const QString& text, std::shared_ptr<T> object) {
  if (index != GetCount()) Check(index);
  FItems.insert(FItems.begin() + index, {text, std::move(object)});
}

template <class T>
void TInterfacedStringList<T>::Delete(qsizetype index) {
  if (index >= 0 && index < GetCount()) FItems.erase(FItems.begin() + index);
}

template <class T>
void TInterfacedStringList<T>::Move(qsizetype from, qsizetype to) {
  const auto first = FItems.begin() + Check(from), last = FItems.begin() + Check(to);
  if (from < to)
    std::rotate(first, first + 1, last + 1);
  else
    std::rotate(last, first, first + 1);
}

template <class T>
qsizetype TInterfacedStringList<T>::IndexOf(QStringView text) const {
  return IndexWhere([text](const TItem& item) { return SameLetters(item.Text, text); });
}

template <class T>
qsizetype TInterfacedStringList<T>::IndexOfName(QStringView name) const {
  return IndexWhere([name](const TItem& item) { return HasName(item.Text, name); });
}

template <class T>
qsizetype TInterfacedStringList<T>::IndexOfObject(const std::shared_ptr<T>& object) const {
  return object ? IndexWhere([&object](const TItem& item) { return item.Object == object; }) : -1;
}

template <class T>
void TInterfacedStringList<T>::Sort() {
  std::ranges::stable_sort(FItems, Precedes, &TItem::Text);
}

template <class T>
bool TInterfacedStringList<T>::Find(QStringView text, qsizetype& index) const {
  index = std::ranges::lower_bound(FItems, text, Precedes, &TItem::Text) - FItems.begin();
  return index < GetCount() && SameLetters(FItems[index].Text, text);
}

}  // namespace Tarvo
