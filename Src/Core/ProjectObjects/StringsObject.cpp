#include "ProjectObjects/StringsObject.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TStringsObject::Describe(TClass<TStringsObject, TObject>& c) {
  c.Property("Text", &TStringsObject::GetText, &TStringsObject::SetText);
  c.Property("Count", &TStringsObject::GetCount);
  c.Method("Item", &TStringsObject::GetItem).Parameters({"index"});
  c.Method("IndexOf", &TStringsObject::IndexOf).Parameters({"item"});
  c.Method("Add", &TStringsObject::Add).Parameters({"item"});
  c.Method("Clear", &TStringsObject::Clear);
}

QString TStringsObject::GetItem(qsizetype index) const {
  const auto items = FItems.Lock();
  if (index < 0 || index >= std::ssize(*items)) throw EException(Format(u"The list has no item %d", index));
  return (*items)[index];
}

}  // namespace Tarvo
