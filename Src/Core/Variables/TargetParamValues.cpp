#include "Variables/TargetParamValues.h"

#include <algorithm>

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TTargetParamValue::Describe(TClass<TTargetParamValue, TSerializableObject>& c) {
  c.StoredAs("target.argvalue");
  c.Property("VariableName", &TTargetParamValue::FVariableName);
  c.Property("Value", &TTargetParamValue::FValue);
  c.Property("OutVariableName", &TTargetParamValue::FOutVariableName);
}

void TTargetParamValueList::Describe(TClass<TTargetParamValueList, TSerializableObject>& c) {
  c.StoredAs("target.argvalues");
}

void TTargetParamValueList::GetChildren(const TSerializeChildProc& proc) const {
  for (const auto& value : FList) proc(*value);
}

bool TTargetParamValueList::AddChildObject(const std::shared_ptr<TSerializableObject>& child) {
  const auto value = std::dynamic_pointer_cast<TTargetParamValue>(child);
  if (value) Add(value);
  return value != nullptr;
}

qsizetype TTargetParamValueList::IndexOfName(QStringView name) const {
  const auto found = std::ranges::find(FList, name, &TTargetParamValue::GetVariableName);
  return found == FList.end() ? -1 : found - FList.begin();
}

void TTargetParamValueList::AddParamValue(const QString& name, const TMarkedText& value) {
  const auto added = New<TTargetParamValue>();
  added->SetVariableName(name);
  added->SetValue(value);
  Add(added);
}

}  // namespace Tarvo
