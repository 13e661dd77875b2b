#pragma once

#include <memory>
#include <vector>

#include "Serialization/Common.h"

namespace Tarvo {

// Objects in an order, which files store as children of the collection and which scripts may change: the
// patterns and the filters of a file set.
template <std::derived_from<TSerializableObject> T>
class TObjectCollection : public TSerializableObject {
 public:
  const std::vector<std::shared_ptr<T>>& GetItems() const { return FItems; }
  qsizetype GetCount() const { return std::ssize(FItems); }
  std::shared_ptr<T> GetItem(qsizetype index) const { return IsIndex(index) ? FItems[index] : nullptr; }
  void Add(std::shared_ptr<T> item) { FItems.push_back(std::move(item)); }
  void Delete(qsizetype index) {
    if (IsIndex(index)) FItems.erase(FItems.begin() + index);
  }
  void Clear() { FItems.clear(); }

  // -1 for anything else, whatever a script gives.
  qsizetype IndexOf(const TVariant& item) const {
    if (item.GetKind() != TVariant::TKind::Object) return -1;
    const auto found = std::ranges::find(FItems, std::dynamic_pointer_cast<T>(item.ToObject()));
    return found == FItems.end() ? -1 : found - FItems.begin();
  }

  void GetChildren(const TSerializeChildProc& proc) const override {
    for (const auto& item : FItems) proc(*item);
  }
  bool AddChildObject(const std::shared_ptr<TSerializableObject>& child) override {
    const auto item = std::dynamic_pointer_cast<T>(child);
    if (item) Add(item);
    return item != nullptr;
  }

 private:
  bool IsIndex(qsizetype index) const { return index >= 0 && index < GetCount(); }

  std::vector<std::shared_ptr<T>> FItems;
};

}  // namespace Tarvo
