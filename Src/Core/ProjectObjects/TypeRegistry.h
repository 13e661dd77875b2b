#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "Utils/Guarded.h"
#include "Utils/Objects/ClassInfo.h"

namespace Tarvo {

// The classes that people can choose from when they make an object of some kind, by their titles. Start-up
// and plug-ins register them; the first class keeps a title. Letter case does not matter.
template <std::derived_from<TObject> T>
class TTypeRegistry {
 public:
  template <std::derived_from<T> C>
  void RegisterClass() {
    const TClassInfo& info = ClassOf<C>();
    if (!FindClass(info.GetTitle())) FClasses.Lock()->push_back(&info);
  }

  std::vector<const TClassInfo*> GetClasses() const {
    return FClasses.Get();
  }  // in the order of registration

  // None when there is none.
  const TClassInfo* FindClass(QStringView title) const {
    const auto classes = FClasses.Lock();
    const auto found = std::ranges::find_if(
        *classes, [&](const TClassInfo* info) { return SameLetters(info->GetTitle(), title); });
    return found == classes->end() ? nullptr : *found;
  }
  std::shared_ptr<T> Create(QStringView title) const {
    const TClassInfo* info = FindClass(title);
    return info ? std::static_pointer_cast<T>(info->Create()) : nullptr;
  }

 private:
  TGuarded<std::vector<const TClassInfo*>> FClasses;
};

}  // namespace Tarvo
