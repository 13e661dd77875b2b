// The computers of the network, for editors that offer them. Finding them takes seconds.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <QString>

#include "Utils/Enums.h"

namespace Tarvo {

namespace Platform {
class INetworkNeighbours;
}

enum class TNetScope { nsConnected, nsGlobal, nsRemembered, nsContext };
enum class TNetResourceType { nrAny, nrDisk, nrPrint };
enum class TNetDisplay {
  ndDomain,
  ndGeneric,
  ndServer,
  ndShare,
  ndFile,
  ndGroup,
  ndNetwork,
  ndRoot,
  ndShareAdmin,
  ndDirectory,
  ndTree,
  ndNDSContainer
};
enum class TNetUsage { nuConnectable, nuContainer };

// A server, or something that it shares.
struct TNetworkItem {
  TNetScope Scope = TNetScope::nsGlobal;
  TNetResourceType ResourceType = TNetResourceType::nrAny;
  TNetDisplay Display = TNetDisplay::ndGeneric;
  TSet<TNetUsage> Usage;
  QString LocalName, RemoteName, Comment, Provider;  // RemoteName is \\server or \\server\share
  std::vector<TNetworkItem> SubItems;
};
using TNetworkItems = std::vector<TNetworkItem>;

// Goes through the network while it is active, and again whenever a setting changes.
class TSPNetworkBrowser {
 public:
  // A handler may change whether the item is kept. Who rejects it does not see what stands below it.
  using TItemEvent = std::function<void(const TNetworkItem& item, bool& success)>;
  TItemEvent OnNewItem;
  TItemEvent OnItemError;  // it is there already

  explicit TSPNetworkBrowser(std::shared_ptr<Platform::INetworkNeighbours> network);  // none: there is none

  const TNetworkItems& GetItems() const { return FItems; }
  void Open() { Change(FActive, true); }
  void Close() { Change(FActive, false); }
  void SetScope(TNetScope scope) { Change(FScope, scope); }
  void SetResourceType(TNetResourceType type) { Change(FResourceType, type); }
  void SetUsage(TSet<TNetUsage> usage) { Change(FUsage, usage); }  // empty: any
  void Refresh();

 private:
  template <class T>
  void Change(T& field, T value) {
    if (field == value) return;
    field = value;
    Refresh();
  }
  void EnumerateNet(TNetworkItems& items, const TNetworkItem* parent);
  TNetworkItems GetResources(const TNetworkItem* parent) const;
  bool IsWanted(const TNetworkItem& item) const;

  const std::shared_ptr<Platform::INetworkNeighbours> FNetwork;
  TNetworkItems FItems;
  bool FActive = false;
  TNetScope FScope = TNetScope::nsGlobal;
  TNetResourceType FResourceType = TNetResourceType::nrAny;
  TSet<TNetUsage> FUsage;
};

enum class TServerType {
  stWorkstation,
  stServer,
  stSQLServer,
  stDomainCtrl,
  stDomainBakCtrl,
  stTimeSource,
  stAFP,
  stNovell,
  stDomainMember,
  stPrintQServer,
  stDialinServer,
  stUnixServer,
  stNT,
  stWFW,
  stMFPN,
  stNTServer,
  stPotentialBrowser,
  stBackupBrowser,
  stMasterBrowser,
  stDomainMaster,
  stOSFServer,
  stVMSServer,
  stWindows,
  stDFS,
  stAlternateXport,
  stLocalListOnly,
  stDomainEnum
};
using TServerTypes = TSet<TServerType>;

// What a server says of itself. This system's servers say no more than that they are there.
struct TServerData {
  QString Name, Comment;
  int VerMajor = 0, VerMinor = 0;
  TServerTypes ServerType;
  bool Connected = false;  // it can be reached
};

class TSPComputerList {
 public:
  // A handler that sets stop ends the search, and its server is not kept.
  std::function<void(const TServerData& server, bool& stop)> OnNewServer;

  void Read();  // replaces the list
  void Read(const std::shared_ptr<Platform::INetworkNeighbours>& network);

  int GetCount() const { return int(FServers.size()); }
  const TServerData& GetItem(int index) const { return FServers.at(size_t(index)); }

 private:
  void AddServer(Platform::INetworkNeighbours& network, const TNetworkItem& item);

  std::vector<TServerData> FServers;
  bool FStopped = false;
};

// The names alone.
class TKQListComputers {
 public:
  int GetCount() const { return FSPComputerList.GetCount(); }
  const QString& GetItem(int index) const { return FSPComputerList.GetItem(index).Name; }
  void Refresh() { FSPComputerList.Read(); }

 private:
  TSPComputerList FSPComputerList;
};

std::unique_ptr<TKQListComputers> CreateComputerList();  // empty until it is refreshed

}  // namespace Tarvo
