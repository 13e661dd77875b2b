// The text form of a set: the names of its members in brackets.
#pragma once

#include "Utils/Enums.h"

namespace Tarvo {

class TSetUtils {
 public:
  static QString SetToStringKQ(const TEnumInfo& type, quint32 value);  // "[a,b]"
  // Brackets and letter case do not matter; blanks and commas separate. An unknown name raises.
  static quint32 StringToSetKQ(const TEnumInfo& type, QStringView text);
};

}  // namespace Tarvo
