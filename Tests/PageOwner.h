// The dialog that holds several pages: opens all of them for one action.
#pragma once

#include "Pages/PropertyPage.h"

namespace Tarvo {

class TPageOwner : public IPropertyPageOwner {
 public:
  TPageOwner(std::vector<IPropertyPage*> pages, TKQAction& action) : FPages(std::move(pages)) {
    for (IPropertyPage* const page : FPages) {
      page->SetOwner(*this);
      page->ReadActionData(action);
    }
  }
  int GetPageCount() const override { return int(FPages.size()); }
  IPropertyPage& GetPage(int index) const override { return *FPages[size_t(index)]; }

 private:
  const std::vector<IPropertyPage*> FPages;
};

}  // namespace Tarvo
