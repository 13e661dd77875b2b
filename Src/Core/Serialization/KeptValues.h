// How objects of types that this process does not know come through it unchanged.
#pragma once

#include "Serialization/Common.h"

namespace Tarvo {

// One value as a file has it.
struct TKeptValue {
  enum class TForm { Text, Script, CData };

  QString Name, Text;
  TForm Form = TForm::Text;
  TTextPosition Place = {};
};

// An object that may turn out to be of an unknown type.
class IKeepsValues {
 public:
  virtual ~IKeepsValues() = default;

  // Readers show it every value. True: it has taken the value; else it is read as that of any object.
  virtual bool KeepValue(const TKeptValue& value) = 0;
  // What is written as it was read, besides the extra properties.
  virtual std::vector<TKeptValue> GetKeptValues() const = 0;
  virtual bool IsKept(const TPropertyInfo& property) const = 0;  // one of them is for the property
  virtual void CopyKeptValues(const IKeepsValues& from) = 0;
};

}  // namespace Tarvo
