#include "CommandLine/OptionDef.h"

#include <algorithm>

#include "Utils/Exceptions.h"
#include "Utils/Text.h"

namespace Tarvo::CommandLine {

bool StringToBoolean(QStringView text) {
  const auto isText = [text](QStringView other) { return SameLetters(text, other); };
  if (std::ranges::any_of(trueStrings, isText)) return true;
  if (std::ranges::any_of(falseStrings, isText)) return false;
  throw EException(u"Invalid value, not boolean"_s);
}

}  // namespace Tarvo::CommandLine
