#include "Platform/System.h"

#include <algorithm>
#include <memory>
#include <vector>

#include <QSysInfo>
#include <QVersionNumber>
#include <arpa/inet.h>
#include <grp.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <pwd.h>
#include <sched.h>
#include <unistd.h>

namespace Tarvo::Platform {

namespace {

// Empty when the user has no account.
QString GetAccountText(char* passwd::*text) {
  passwd entry;
  passwd* found = nullptr;
  std::vector<char> buffer(16384);
  getpwuid_r(geteuid(), &entry, buffer.data(), buffer.size(), &found);
  return found ? QString::fromLocal8Bit(found->*text) : QString();
}

}  // namespace

TSystemVersion GetSystemVersion() {
  const QVersionNumber kernel = QVersionNumber::fromString(QSysInfo::kernelVersion());
  TSystemVersion version;
  version.Major = kernel.majorVersion();
  version.Minor = kernel.minorVersion();
  version.Build = kernel.microVersion();
  return version;
}

bool Is64BitSystem() { return QSysInfo::currentCpuArchitecture().endsWith(u"64"); }

QString GetMachineName() { return QSysInfo::machineHostName(); }

// Not by the host's name, which Debian gives the address 127.0.1.1.
QString GetIPAddress() {
  ifaddrs* first = nullptr;
  if (getifaddrs(&first) != 0) return {};
  const std::unique_ptr<ifaddrs, void (*)(ifaddrs*)> interfaces(first, freeifaddrs);
  QString found;
  for (const ifaddrs* interface = first; interface; interface = interface->ifa_next) {
    if (!interface->ifa_addr || interface->ifa_addr->sa_family != AF_INET) continue;
    if ((interface->ifa_flags & IFF_UP) == 0) continue;
    char text[INET_ADDRSTRLEN];
    inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(interface->ifa_addr)->sin_addr, text,
              sizeof text);
    if ((interface->ifa_flags & IFF_LOOPBACK) == 0) return QString::fromLatin1(text);
    if (found.isEmpty()) found = QString::fromLatin1(text);
  }
  return found;
}

quint64 GetProcessorMask() {
  cpu_set_t processors;
  if (sched_getaffinity(0, sizeof processors, &processors) != 0) return 0;
  quint64 mask = 0;
  for (int i = 0; i < 64; ++i)
    if (CPU_ISSET(i, &processors)) mask |= quint64(1) << i;
  return mask;
}

bool IsRemoteSession() {
  return !qEnvironmentVariableIsEmpty("SSH_CONNECTION") || !qEnvironmentVariableIsEmpty("XRDP_SESSION");
}

QString GetUserName() {
  const QString name = GetAccountText(&passwd::pw_name);
  return name.isEmpty() ? QString::number(geteuid()) : name;
}

QString GetUserFolder() { return GetAccountText(&passwd::pw_dir); }

bool IsAdministrator() {
  if (IsElevated()) return true;
  group entry;
  group* sudo = nullptr;
  std::vector<char> buffer(65536);
  getgrnam_r("sudo", &entry, buffer.data(), buffer.size(), &sudo);
  std::vector<gid_t> groups(std::max(getgroups(0, nullptr), 0));
  groups.resize(std::max(getgroups(int(groups.size()), groups.data()), 0));
  return sudo && (std::ranges::count(groups, sudo->gr_gid) > 0 || getegid() == sudo->gr_gid);
}

bool IsElevated() { return geteuid() == 0; }

}  // namespace Tarvo::Platform
