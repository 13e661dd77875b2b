// What hosts, scripts and predefined variables can ask of the machine and its user.
#pragma once

#include <QString>

namespace Tarvo {

class TSystemUtils {
 public:
  static QString GetComputerName();
  static QString GetIPAddress();                // "Unable to detect." when there is none
  static quint64 GetSystemProcessorAffinity();  // bit n for processor n; 0 when the system does not tell

  // Red in the lowest byte. System colours (0xFF in the highest byte) become those of the standard scheme.
  static quint32 GetRGBColor(quint32 value);

  // For hosts whose libraries or scripts trap a division by zero.
  static void TurnOffFloatingPointExceptions();
};

class TWindowsUtils {
 public:
  static QString MachineName() { return TSystemUtils::GetComputerName(); }
  static QString WindowsUserID();  // the login name

  static bool IsAdministrator();               // root or a member of the group sudo
  static bool IsPowerUser() { return false; }  // this system has none
  static bool IsAdminOrPowerUser() { return IsAdministrator() || IsPowerUser(); }
  static bool IsElevated();  // root
  static bool IsRemoteSession();

  static bool IsWin64();  // whether the system has 64 bits
  static bool IsVista();  // or a later Windows

  // Milliseconds since a value of the tick counter, which starts again at 0 every 49 days.
  static quint32 GetElapsedTime(quint32 lastTick, quint32 now = GetTickCount()) { return now - lastTick; }
  static quint32 GetTickCount();
};

}  // namespace Tarvo
