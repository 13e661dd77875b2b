#include "Utils/System.h"

#include <array>
#include <cfenv>
#include <chrono>

#include "Platform/System.h"
#include "Utils/OSInfo.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

// By the numbers that Windows gives them, from the scroll bar (0) to the menu bar (30).
constexpr std::array<quint32, 31> SystemColors = {
    0xC8C8C8, 0x000000, 0xD1B499, 0xDBCDBF, 0xF0F0F0, 0xFFFFFF, 0x646464, 0x000000,
    0x000000, 0x000000, 0xB4B4B4, 0xFCF7F4, 0xABABAB, 0xFF9933, 0xFFFFFF, 0xF0F0F0,
    0xA0A0A0, 0x6D6D6D, 0x000000, 0x000000, 0xFFFFFF, 0x696969, 0xE3E3E3, 0x000000,
    0xE1FFFF, 0x000000, 0xCC6600, 0xEAD1B9, 0xF2E4D7, 0xFF9933, 0xF0F0F0};

}  // namespace

QString TSystemUtils::GetComputerName() { return Platform::GetMachineName(); }

QString TSystemUtils::GetIPAddress() {
  const QString address = Platform::GetIPAddress();
  return address.isEmpty() ? u"Unable to detect."_s : address;
}

quint64 TSystemUtils::GetSystemProcessorAffinity() { return Platform::GetProcessorMask(); }

quint32 TSystemUtils::GetRGBColor(quint32 value) {
  constexpr quint32 NoColor = 0x1FFFFFFF, DefaultColor = 0x20000000, SystemColor = 0xFF000000;
  if (value == NoColor) return 0xFFFFFFFF;
  if (value == DefaultColor) return 0xFF000000;
  const quint32 number = value & 0xFFFFFF;
  const bool isSystemColor = (value & SystemColor) == SystemColor && number < SystemColors.size();
  return isSystemColor ? SystemColors[number] : value;
}

void TSystemUtils::TurnOffFloatingPointExceptions() {
  fedisableexcept(FE_ALL_EXCEPT);
  std::fesetround(FE_TONEAREST);
}

QString TWindowsUtils::WindowsUserID() { return Platform::GetUserName(); }
bool TWindowsUtils::IsAdministrator() { return Platform::IsAdministrator(); }
bool TWindowsUtils::IsElevated() { return Platform::IsElevated(); }
bool TWindowsUtils::IsRemoteSession() { return Platform::IsRemoteSession(); }
bool TWindowsUtils::IsWin64() { return Platform::Is64BitSystem(); }

bool TWindowsUtils::IsVista() {
  const Platform::TSystemVersion version = Platform::GetSystemVersion();
  return version.Family == Platform::TSystemVersion::TFamily::WindowsNT && version.Major > 5;
}

quint32 TWindowsUtils::GetTickCount() {
  using namespace std::chrono;
  return quint32(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

}  // namespace Tarvo
