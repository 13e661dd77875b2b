// What an Include Project action passes to the project that it runs.
#pragma once

#include <vector>

#include "Serialization/Common.h"
#include "Utils/StringList.h"

namespace Tarvo {

// The value for a variable of that project, or for a parameter of the action list that runs there.
class TProjectParameter : public TSerializableObject {
 public:
  static void Describe(TClass<TProjectParameter, TSerializableObject>& c);
  void Assign(const TProjectParameter& source);

  const QString& GetName() const { return FName; }
  void SetName(const QString& name) { FName = name; }
  const QString& GetValue() const { return FValue; }  // may refer to variables of the including project
  void SetValue(const QString& value) { FValue = value; }
  // The variable of the including project that gets the value back; empty for none.
  const QString& GetOutVariableName() const { return FOutVariableName; }
  void SetOutVariableName(const QString& name) { FOutVariableName = name; }

 private:
  TStringList GetOldValue() const { return TStringList::FromText(FValue); }
  void SetOldValue(const TStringList& lines);

  QString FName, FValue, FOutVariableName;
};

class TProjectParameterCollection : public TSerializableObject {
 public:
  static void Describe(TClass<TProjectParameterCollection, TSerializableObject>& c);
  void GetChildren(const TSerializeChildProc& proc) const override;
  bool AddChildObject(const std::shared_ptr<TSerializableObject>& child) override;
  void Assign(const TProjectParameterCollection& source);  // copies

  qsizetype GetCount() const { return std::ssize(FParameters); }
  const std::vector<std::shared_ptr<TProjectParameter>>& ToList() const { return FParameters; }
  std::shared_ptr<TProjectParameter> GetParamByIndex(qsizetype index) const;  // none when there is none
  void SetParamByIndex(qsizetype index, const std::shared_ptr<TProjectParameter>& parameter) {
    FParameters.at(size_t(index)) = parameter;
  }
  void Add(const std::shared_ptr<TProjectParameter>& parameter) { FParameters.push_back(parameter); }
  void Add(const QString& name, const QString& value, const QString& outVariableName);
  void Clear() { FParameters.clear(); }

 private:
  std::vector<std::shared_ptr<TProjectParameter>> FParameters;
};

}  // namespace Tarvo
