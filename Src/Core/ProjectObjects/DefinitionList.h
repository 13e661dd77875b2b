#pragma once

#include <algorithm>
#include <vector>

#include "Utils/Exceptions.h"
#include "Utils/StringList.h"

namespace Tarvo {

// How a message calls a definition whose name is taken.
template <class T>
inline constexpr QStringView DefinitionKind = u"Definition";

// The definitions of one kind that an action package has, in their order. They are found by name, without
// regard to letter case.
template <class T>
class TDefinitionList : public std::vector<T> {
 public:
  const T* Find(QStringView name) const {  // the first one, or none
    const auto found =
        std::ranges::find_if(*this, [name](const T& item) { return SameAscii(item.Name, name); });
    return found == this->end() ? nullptr : &*found;
  }
  T* Find(QStringView name) { return const_cast<T*>(std::as_const(*this).Find(name)); }

  // Where the name is taken, the new one is called "Name1", "Name2" and so on. As with any vector, what is
  // added or removed may move the others.
  template <class... TArguments>
  T& Add(const QString& name, TArguments&&... arguments) {
    QString unique = name;
    for (int number = 1; Find(unique); ++number) unique = name + QString::number(number);
    T& item = this->emplace_back(std::forward<TArguments>(arguments)...);
    item.Name = unique;
    return item;
  }
  // Raises where the name is taken.
  T& Insert(qsizetype index, const QString& name) {
    if (Find(name))
      throw EException(DefinitionKind<T>.toString() + u" : "_s + name + u" - already exists!"_s);
    T& item = *this->emplace(this->begin() + std::clamp<qsizetype>(index, 0, std::ssize(*this)));
    item.Name = name;
    return item;
  }
  void Move(qsizetype from, qsizetype to) {
    T item = std::move((*this)[size_t(from)]);
    this->erase(this->begin() + from);
    this->insert(this->begin() + std::clamp<qsizetype>(to, 0, std::ssize(*this)), std::move(item));
  }

  // Says which names occur twice, and what each definition has to say of itself.
  template <class... TArguments>
  void Validate(TStringList& messages, const QString& duplicateName, const TArguments&... arguments) {
    for (auto item = this->begin(); item != this->end(); ++item) {
      const auto isSame = [&item](const T& other) { return other.Name == item->Name; };
      const auto count = std::count_if(item + 1, this->end(), isSame);
      messages.insert(messages.end(), size_t(count), duplicateName + item->Name);
      item->Validate(messages, arguments...);
    }
  }
};

}  // namespace Tarvo
