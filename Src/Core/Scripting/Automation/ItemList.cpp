#include "Scripting/Automation/ItemList.h"

#include "Scripting/Automation/ScriptError.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TItemList::Describe(TClass<TItemList, TAutomationObject>& c) {
  c.Property("Count", &TItemList::GetCount);
  c.Method("Item", &TItemList::GetItem).Parameters({"index"});
  c.Method("_NewEnum", &TItemList::GetItems);
}

TVariant TItemList::GetItem(int index) const {
  if (index < 0 || index >= GetCount()) throw EScriptError(TScriptErrorNumber::InvalidCall);
  return FItems[size_t(index)];
}

}  // namespace Tarvo
