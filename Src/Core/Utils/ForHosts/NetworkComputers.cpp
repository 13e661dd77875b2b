#include "Utils/ForHosts/NetworkComputers.h"

#include <algorithm>

#include "Platform/Network.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

const QString Provider = u"SMB"_s;

QString NameOf(const TNetworkItem& server) { return server.RemoteName.mid(2); }

bool IsSame(const TNetworkItem& a, const TNetworkItem& b) {
  return a.Display == b.Display && a.LocalName == b.LocalName && a.RemoteName == b.RemoteName &&
         a.Provider == b.Provider;
}

}  // namespace

TSPNetworkBrowser::TSPNetworkBrowser(std::shared_ptr<Platform::INetworkNeighbours> network)
    : FNetwork(std::move(network)) {}

void TSPNetworkBrowser::Refresh() {
  FItems.clear();
  if (FActive) EnumerateNet(FItems, nullptr);
}

void TSPNetworkBrowser::EnumerateNet(TNetworkItems& items, const TNetworkItem* parent) {
  for (TNetworkItem& item : GetResources(parent)) {
    if (!IsWanted(item)) continue;
    const bool isKnown = std::ranges::any_of(items, [&](const auto& other) { return IsSame(item, other); });
    bool isAccepted = !isKnown;
    const TItemEvent& event = isKnown ? OnItemError : OnNewItem;
    if (event) event(item, isAccepted);
    if (!isAccepted) continue;
    items.push_back(std::move(item));
    TNetworkItem& added = items.back();
    if (added.Usage.Contains(TNetUsage::nuContainer) && FScope != TNetScope::nsContext)
      EnumerateNet(added.SubItems, &added);
  }
}

bool TSPNetworkBrowser::IsWanted(const TNetworkItem& item) const {
  const bool isOfType = FResourceType == TNetResourceType::nrAny ||
                        item.ResourceType == TNetResourceType::nrAny || item.ResourceType == FResourceType;
  return isOfType && (FUsage.IsEmpty() || (FUsage.GetBits() & item.Usage.GetBits()) != 0);
}

// One level of the network: the servers, or what the parent shares.
TNetworkItems TSPNetworkBrowser::GetResources(const TNetworkItem* parent) const {
  TNetworkItems items;
  const auto addShare = [&](TNetResourceType type, const QString& localName, const QString& remoteName,
                            const QString& comment) {
    items.push_back({.Scope = FScope,
                     .ResourceType = type,
                     .Display = TNetDisplay::ndShare,
                     .Usage = {TNetUsage::nuConnectable},
                     .LocalName = localName,
                     .RemoteName = remoteName,
                     .Comment = comment,
                     .Provider = Provider});
  };
  if (FScope == TNetScope::nsConnected || FScope == TNetScope::nsRemembered) {
    const bool isConnected = FScope == TNetScope::nsConnected;
    for (const auto& [folder, share] :
         isConnected ? Platform::GetMountedShares() : Platform::GetRememberedShares())
      addShare(TNetResourceType::nrDisk, folder, share, {});
  } else if (FNetwork && parent) {
    std::vector<Platform::TNetworkShare> shares;
    FNetwork->GetShares(NameOf(*parent), shares);
    for (const auto& [name, comment, isPrinter] : shares)
      addShare(isPrinter ? TNetResourceType::nrPrint : TNetResourceType::nrDisk, {},
               parent->RemoteName + u'\\' + name, comment);
  } else if (FNetwork) {
    for (const QString& name : FNetwork->FindComputers())
      items.push_back({.Scope = FScope,
                       .Display = TNetDisplay::ndServer,
                       .Usage = {TNetUsage::nuContainer},
                       .RemoteName = u"\\\\"_s + name,
                       .Provider = Provider});
  }
  return items;
}

void TSPComputerList::Read() { Read(Platform::OpenNetwork()); }

void TSPComputerList::Read(const std::shared_ptr<Platform::INetworkNeighbours>& network) {
  FStopped = false;
  FServers.clear();
  TSPNetworkBrowser browser(network);
  browser.OnNewItem = [&](const TNetworkItem& item, bool& success) {
    success = !FStopped;
    if (success && item.Display == TNetDisplay::ndServer) AddServer(*network, item);
  };
  browser.Open();
}

void TSPComputerList::AddServer(Platform::INetworkNeighbours& network, const TNetworkItem& item) {
  TServerData server{.Name = NameOf(item), .Comment = item.Comment};
  std::vector<Platform::TNetworkShare> shares;
  server.Connected = network.GetShares(server.Name, shares);
  if (OnNewServer) OnNewServer(server, FStopped);
  if (!FStopped) FServers.push_back(server);
}

std::unique_ptr<TKQListComputers> CreateComputerList() { return std::make_unique<TKQListComputers>(); }

}  // namespace Tarvo
