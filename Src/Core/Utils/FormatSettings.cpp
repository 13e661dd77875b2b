#include "Utils/FormatSettings.h"

namespace Tarvo {

namespace {

TFormatSettings& Current() {
  static TFormatSettings settings;
  return settings;
}

}  // namespace

const TFormatSettings& FormatSettings() { return Current(); }
void SetFormatSettings(const TFormatSettings& settings) { Current() = settings; }

}  // namespace Tarvo
