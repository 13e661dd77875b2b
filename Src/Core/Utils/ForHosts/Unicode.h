#pragma once

#include <vector>

#include <QString>

namespace Tarvo {

// What people call the code pages of Windows.
class TUnicodeUtils {
 public:
  static std::vector<int> GetCodePages();
  static QString CodePageToString(int codePage);  // "ANSI - Latin I" for 1252; "unknown" when there is none
};

}  // namespace Tarvo
