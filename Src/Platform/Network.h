// The computers of the network and what they share. Most of it is done by a shared library of its own
// (Src/Bridges/Network).
#pragma once

#include <memory>
#include <vector>

#include <QString>

namespace Tarvo::Platform {

struct TNetworkShare {
  QString Name, Comment;
  bool IsPrinter = false;
};

class INetworkNeighbours {
 public:
  virtual ~INetworkNeighbours() = default;

  virtual std::vector<QString> FindComputers() = 0;  // their names
  // Of a computer that was found. False when it cannot be reached. The network is asked only once.
  virtual bool GetShares(const QString& computer, std::vector<TNetworkShare>& shares) = 0;
};

// None where the library is not installed.
std::unique_ptr<INetworkNeighbours> OpenNetwork();

// A share that is part of the file system, as \\computer\share.
struct TMountedShare {
  QString Folder, Share;
};
std::vector<TMountedShare> GetMountedShares();
std::vector<TMountedShare> GetRememberedShares();  // that the system mounts when it starts or when asked to

}  // namespace Tarvo::Platform

extern "C" {

using TTarvoOpenNetwork = Tarvo::Platform::INetworkNeighbours*();  // the caller owns it
TTarvoOpenNetwork TarvoOpenNetwork;
}
