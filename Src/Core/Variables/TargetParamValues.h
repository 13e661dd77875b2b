// What an action that calls an action list passes to it.
#pragma once

#include <vector>

#include "Serialization/Common.h"

namespace Tarvo {

// The value for one parameter of the called list.
class TTargetParamValue : public TSerializableObject {
 public:
  static void Describe(TClass<TTargetParamValue, TSerializableObject>& c);

  const QString& GetVariableName() const { return FVariableName; }
  void SetVariableName(const QString& name) { FVariableName = name; }
  const QString& GetValue() const { return FValue.GetText(); }
  const TMarkedText& GetMarkedValue() const { return FValue; }
  void SetValue(const TMarkedText& value) { FValue = value; }
  // The caller's variable that gets the parameter's value back; empty for none.
  const QString& GetOutVariableName() const { return FOutVariableName; }
  void SetOutVariableName(const QString& name) { FOutVariableName = name; }

 private:
  QString FVariableName, FOutVariableName;
  TMarkedText FValue;
};

// The values in their order. They belong to one action and are used by its thread.
class TTargetParamValueList : public TSerializableObject {
 public:
  static void Describe(TClass<TTargetParamValueList, TSerializableObject>& c);
  void GetChildren(const TSerializeChildProc& proc) const override;
  bool AddChildObject(const std::shared_ptr<TSerializableObject>& child) override;

  qsizetype GetCount() const { return qsizetype(FList.size()); }
  const std::shared_ptr<TTargetParamValue>& GetParameterValueItem(qsizetype index) const {
    return FList.at(index);
  }
  qsizetype IndexOfName(QStringView name) const;  // exactly; -1 when there is none
  const std::vector<std::shared_ptr<TTargetParamValue>>& ToList() const { return FList; }

  void AddParamValue(const QString& name, const TMarkedText& value);
  void Add(const std::shared_ptr<TTargetParamValue>& value) { FList.push_back(value); }
  void Remove(const std::shared_ptr<TTargetParamValue>& value) { std::erase(FList, value); }
  void Clear() { FList.clear(); }
  void Apply(const TTargetParamValueList& source) { FList = source.FList; }  // the same objects

 private:
  std::vector<std::shared_ptr<TTargetParamValue>> FList;
};

}  // namespace Tarvo
