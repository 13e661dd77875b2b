#pragma once

#include "Scripting/Automation/AutomationObject.h"

namespace Tarvo {

// Items that scripts read by their number, from 0, or with For Each.
class TItemList : public TAutomationObject {
 public:
  explicit TItemList(TVariantArray items) : FItems(std::move(items)) {}
  static void Describe(TClass<TItemList, TAutomationObject>& c);

  int GetCount() const { return int(FItems.size()); }
  TVariant GetItem(int index) const;
  TVariant GetItems() const { return FItems; }

 protected:
  QStringView GetDefaultMember() const override { return u"Item"; }

 private:
  const TVariantArray FItems;
};

}  // namespace Tarvo
