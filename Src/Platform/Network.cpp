#include "Platform/Network.h"

#include <QFile>
#include <mntent.h>

#include "Platform/Bridge.h"

namespace Tarvo::Platform {

using namespace Qt::StringLiterals;

namespace {

std::vector<TMountedShare> ReadMounts(const char* file) {
  std::vector<TMountedShare> shares;
  FILE* const table = setmntent(file, "re");
  if (!table) return shares;
  mntent entry{};
  char buffer[8192];
  while (getmntent_r(table, &entry, buffer, sizeof buffer))
    if (QByteArrayView(entry.mnt_type) == "cifs" || QByteArrayView(entry.mnt_type) == "smb3")
      shares.push_back(
          {QFile::decodeName(entry.mnt_dir), QFile::decodeName(entry.mnt_fsname).replace(u'/', u'\\')});
  endmntent(table);
  return shares;
}

}  // namespace

std::unique_ptr<INetworkNeighbours> OpenNetwork() {
  QString error;
  const auto open =
      reinterpret_cast<TTarvoOpenNetwork*>(FindInBridge(u"Network"_s, "TarvoOpenNetwork", error));
  return std::unique_ptr<INetworkNeighbours>(open ? open() : nullptr);
}

std::vector<TMountedShare> GetMountedShares() { return ReadMounts("/proc/self/mounts"); }
std::vector<TMountedShare> GetRememberedShares() { return ReadMounts("/etc/fstab"); }

}  // namespace Tarvo::Platform
