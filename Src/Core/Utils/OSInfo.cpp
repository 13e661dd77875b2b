/*
 * Turns the version data of the system into product, edition and service pack names by searching
 * small tables. Windows NT systems whose version data has no extended part get their product type
 * from the registry, and the edition is then built from that type; others use the product type and
 * suite bits of the version data. Answers are not cached, so each question is worked out again
 * from FVersion and, where needed, the registry.
 */
#include "Utils/OSInfo.h"

#include "Utils/MiniReg.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

using TFamily = Platform::TSystemVersion::TFamily;
using enum TOSProduct;
using enum TOSProductType;

// The family is part of the match, because 4.0 is both Windows 95 and NT 4.0.
constexpr struct {
  TFamily Family;
  int Major, Minor;
  TOSProduct Product;
} Products[] = {{TFamily::Windows9x, 4, 0, osWin95},        {TFamily::Windows9x, 4, 10, osWin98},
                {TFamily::Windows9x, 4, 90, osWinMe},       {TFamily::WindowsNT, 4, 0, osWinNT4},
                {TFamily::WindowsNT, 5, 0, osWin2000},      {TFamily::WindowsNT, 5, 1, osWinXP},
                {TFamily::WindowsNT, 5, 2, osWinServer2003}};

// The first line that fits the system counts. Its suite is a bit that the system must have; 0 fits all.
constexpr struct {
  bool IsServer;
  TOSProduct Product;
  quint32 Suite;
  QStringView Name;
} Editions[] = {{true, osWinNT4, 2, u"Server 4.0, Enterprise Edition"},
                {true, osWinNT4, 0, u"Server 4.0"},
                {true, osWin2000, 128, u"Datacenter Server"},
                {true, osWin2000, 2, u"Advanced Server"},
                {true, osWin2000, 0, u"Standard Edition"},
                {true, osWinServer2003, 128, u"DataCenter Edition"},
                {true, osWinServer2003, 2, u"Enterprise Edition"},
                {true, osWinServer2003, 1024, u"Web Edition"},
                {true, osWinServer2003, 0, u"Standard Edition"},
                {false, osWinNT4, 0, u"Workstation 4.0"},
                {false, osWin2000, 0, u"Professional"},
                {false, osWinXP, 512, u"Home Edition"},
                {false, osWinXP, 0, u"Professional"}};

// What the registry calls a product type, and what it is called in an edition.
constexpr struct {
  QStringView RegistryName;
  TOSProductType Type;
  QStringView Edition;
} NT4ProductTypes[] = {{u"WINNT", ptNTWorkstation, u"WorkStation"},
                       {u"LANMANNT", ptNTServer, u"Server"},
                       {u"SERVERNT", ptNTAdvancedServer, u"Advanced Server"}};

}  // namespace

TOSProduct TOSInfo::Product() const {
  for (const auto& known : Products)
    if (known.Family == FVersion.Family && known.Major == FVersion.Major && known.Minor == FVersion.Minor)
      return known.Product;
  return osUnknown;
}

TOSProductType TOSInfo::ProductType() const {
  if (!IsWinNT()) return ptNA;
  if (!FVersion.HasExtendedInfo) return GetNT4ProductType();
  // Indexed by the number in the version data: 2 is a domain controller; below 0 or above 3 is
  // unknown.
  constexpr TOSProductType types[] = {ptUnknown, ptNTWorkstation, ptNTDomainController, ptNTServer};
  return FVersion.ProductType >= 0 && FVersion.ProductType < 4 ? types[FVersion.ProductType] : ptUnknown;
}

TOSProductType TOSInfo::GetNT4ProductType() const {
  QString name;
  RegGetString(TRegistryRoot::LocalMachine,
               u"SYSTEM\\CurrentControlSet\\Control\\ProductOptions\\ProductType"_s, name);
  for (const auto& known : NT4ProductTypes)
    if (SameAscii(name, known.RegistryName)) return known.Type;
  return ptUnknown;
}

// The advanced server type comes only from GetNT4ProductType, the domain controller only from the
// version data.
bool TOSInfo::IsServer() const {
  const TOSProductType type = ProductType();
  return type == ptNTServer || type == ptNTDomainController || type == ptNTAdvancedServer;
}

QString TOSInfo::Edition() const {
  if (!IsWinNT()) return {};
  if (!FVersion.HasExtendedInfo) {
    const TOSProductType type = GetNT4ProductType();
    for (const auto& known : NT4ProductTypes)
      if (known.Type == type) return Format(u"%s %d.%d", known.Edition, FVersion.Major, FVersion.Minor);
    return {};
  }
  const TOSProduct product = Product();
  const bool isServer = IsServer();
  // These two come before the table, whose rows for Windows XP would answer Home Edition or
  // Professional first.
  if (product == osWinXP && !isServer && IsMediaCenter()) return u"Media Center Edition"_s;
  if (product == osWinXP && !isServer && IsTablet()) return u"Tablet PC Edition"_s;
  // A Windows 2000 server with suite bits 130 (128 + 2) fits all three of its rows and is named
  // Datacenter Server, so rows with a suite must stand before the one with 0.
  for (const auto& known : Editions)
    if (known.IsServer == isServer && known.Product == product &&
        (known.Suite == 0 || CheckSuite(known.Suite)))
      return known.Name.toString();
  return {};
}

QString TOSInfo::ServicePack() const {
  if (IsWinNT()) return IsNT4SP6a() ? u"Service Pack 6a"_s : FVersion.ServicePack;
  // On Windows 9x only the first letter counts, in either case: "b" on Windows 95 gives OSR2.
  const QString letter = UpperAscii(FVersion.ServicePack.left(1));
  if (Product() == osWin95 && (letter == u"B" || letter == u"C")) return u"OSR2"_s;
  if (Product() == osWin98 && letter == u"A") return u"SE"_s;
  return {};
}

bool TOSInfo::IsNT4SP6a() const {
  // The closing backslash matters: RegKeyExists looks for the key before the last one, so without
  // it the Hotfix key alone would be enough.
  return Product() == osWinNT4 && SameAscii(FVersion.ServicePack, u"Service Pack 6") &&
         RegKeyExists(TRegistryRoot::LocalMachine,
                      u"SOFTWARE\\Microsoft\\Windows NT\\CurrentVersion\\Hotfix\\Q246009\\"_s);
}

// The pointer size is fixed when the program is built, so a 64-bit build gives False without
// asking the system.
bool TOSInfo::IsWOW64() { return sizeof(void*) == 4 && Platform::Is64BitSystem(); }

}  // namespace Tarvo
