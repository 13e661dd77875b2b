// What tests of property pages share.
#pragma once

#include <algorithm>

#include "Pages/PropertyPage.h"

namespace Tarvo {

inline const TPageControl& FindControl(const TPropertyPage& page, QStringView name) {
  return *std::ranges::find(page.GetControls(), name,
                            [](const TPageControl& control) { return control.GetData().Name; });
}

// The dialog that the IDE opens for an action, with all its pages.
class TOpenPages : public IPropertyPageOwner {
 public:
  explicit TOpenPages(TKQAction& action) {
    for (const auto& create : ActionService().GetPropertyPageClasses(action.GetClass())) {
      FPages.push_back(std::dynamic_pointer_cast<TPropertyPage>(create()));
      FPages.back()->SetOwner(*this);
    }
    for (const auto& page : FPages) page->ReadActionData(action);
  }
  int GetPageCount() const override { return int(FPages.size()); }
  TPropertyPage& GetPage(int index) const override { return *FPages[size_t(index)]; }

  // As the user does.
  void Change(int page, QStringView name, const TVariant& value) const {
    GetPage(page).Change(FindControl(GetPage(page), name), value);
  }

  // What a control offers.
  TStringList GetChoices(int page, QStringView name) const {
    TStringList names;
    for (const TPageChoice& choice : FindControl(GetPage(page), name).GetData().Choices)
      names.push_back(choice.Text);
    return names;
  }

 private:
  std::vector<std::shared_ptr<TPropertyPage>> FPages;
};

}  // namespace Tarvo
