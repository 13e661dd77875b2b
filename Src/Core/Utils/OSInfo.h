// Which Windows the host runs on.
#pragma once

#include "Platform/System.h"

namespace Tarvo {

enum class TOSProduct { osUnknown, osWin95, osWin98, osWinMe, osWinNT4, osWin2000, osWinXP, osWinServer2003 };
enum class TOSProductType {
  ptNA,
  ptUnknown,
  ptNTWorkstation,
  ptNTServer,
  ptNTDomainController,
  ptNTAdvancedServer
};

// Any system but those of TOSProduct is the unknown product, without an edition.
class TOSInfo {
 public:
  explicit TOSInfo(const Platform::TSystemVersion& version = Platform::GetSystemVersion())
      : FVersion(version) {}

  bool IsWin9x() const { return FVersion.Family == Platform::TSystemVersion::TFamily::Windows9x; }
  bool IsWinNT() const { return FVersion.Family == Platform::TSystemVersion::TFamily::WindowsNT; }
  TOSProduct Product() const;
  TOSProductType ProductType() const;
  TOSProductType GetNT4ProductType() const;  // as the registry tells it
  bool IsServer() const;
  QString Edition() const;  // "Professional"

  bool CheckSuite(quint32 mask) const { return (FVersion.SuiteMask & mask) != 0; }
  bool IsMediaCenter() const { return FVersion.IsMediaCenter; }
  bool IsTablet() const { return FVersion.IsTablet; }

  int BuildNumber() const { return FVersion.Build; }
  int ServicePackMajor() const { return FVersion.ServicePackMajor; }
  int ServicePackMinor() const { return FVersion.ServicePackMinor; }
  QString ServicePack() const;
  bool IsNT4SP6a() const;

  static bool IsWOW64();  // a program of 32 bits on a system of 64

 private:
  Platform::TSystemVersion FVersion;
};

}  // namespace Tarvo
