#include "OwnMachine.h"
#include "Platform/Network.h"
#include "Utils/ForHosts/NetworkComputers.h"

namespace Tarvo {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

// NAS announces itself twice, and OLD is switched off.
struct TNetwork : Platform::INetworkNeighbours {
  std::vector<QString> FindComputers() override { return {u"NAS"_s, u"NAS"_s, u"OLD"_s, u"PC"_s}; }
  bool GetShares(const QString& computer, std::vector<Platform::TNetworkShare>& shares) override {
    if (computer == u"NAS") shares = {{u"public"_s, u"for all"_s, false}, {u"laser"_s, {}, true}};
    return computer != u"OLD";
  }
};

std::vector<QString> NamesOf(const TNetworkItems& items) {
  std::vector<QString> names;
  for (const TNetworkItem& item : items) {
    names.push_back(item.RemoteName);
    for (const QString& name : NamesOf(item.SubItems)) names.push_back(name);
  }
  return names;
}

TEST(NetworkBrowser, GoesThroughServersAndTheirShares) {
  TSPNetworkBrowser browser(std::make_shared<TNetwork>());
  QString twice;
  browser.OnItemError = [&](const TNetworkItem& item, bool&) { twice += item.RemoteName; };
  browser.OnNewItem = [](const TNetworkItem& item, bool& success) { success = item.RemoteName != u"\\\\PC"; };
  EXPECT_THAT(browser.GetItems(), testing::IsEmpty());
  browser.Open();
  EXPECT_THAT(NamesOf(browser.GetItems()),
              ElementsAre(u"\\\\NAS"_s, u"\\\\NAS\\public"_s, u"\\\\NAS\\laser"_s, u"\\\\OLD"_s));
  EXPECT_EQ(twice, u"\\\\NAS"_s);
  browser.SetResourceType(TNetResourceType::nrPrint);
  EXPECT_THAT(NamesOf(browser.GetItems()), ElementsAre(u"\\\\NAS"_s, u"\\\\NAS\\laser"_s, u"\\\\OLD"_s));
  browser.SetScope(TNetScope::nsContext);
  EXPECT_THAT(NamesOf(browser.GetItems()), ElementsAre(u"\\\\NAS"_s, u"\\\\OLD"_s));
  browser.Close();
  EXPECT_THAT(browser.GetItems(), testing::IsEmpty());
}

TEST(ComputerList, KeepsServersUntilItIsStopped) {
  TSPComputerList list;
  const auto read = [&] {
    std::vector<QString> servers;
    list.Read(std::make_shared<TNetwork>());
    for (int i = 0; i < list.GetCount(); ++i)
      servers.push_back(list.GetItem(i).Name + (list.GetItem(i).Connected ? u""_s : u" is off"_s));
    return servers;
  };
  EXPECT_THAT(read(), ElementsAre(u"NAS"_s, u"OLD is off"_s, u"PC"_s));
  list.OnNewServer = [](const TServerData& server, bool& stop) { stop = server.Name == u"OLD"; };
  EXPECT_THAT(read(), ElementsAre(u"NAS"_s));
}

TEST(ComputerList, AsksRealServers) {
  RunTestsAmongOwnProcesses(u"unshare --net sh \""_s + SourceFolder() + u"/Tests/Utils/FileServer.sh\""_s,
                            u"*NearFileServer"_s);
}

// It takes the server some seconds to announce itself.
TEST(ComputerList, DISABLED_FindsSharesNearFileServer) {
  TSPNetworkBrowser browser(Platform::OpenNetwork());
  const auto end = std::chrono::steady_clock::now() + 120s;
  const auto hasShares = [&] {
    return !browser.GetItems().empty() && !browser.GetItems()[0].SubItems.empty();
  };
  for (browser.Open(); !hasShares() && std::chrono::steady_clock::now() < end;) browser.Refresh();
  EXPECT_THAT(NamesOf(browser.GetItems()),
              ElementsAre(u"\\\\nas"_s, u"\\\\nas\\public"_s, u"\\\\nas\\laser"_s));
  ASSERT_EQ(browser.GetItems().size(), 1);
  const TNetworkItems& shares = browser.GetItems()[0].SubItems;
  EXPECT_EQ(shares.at(0).Comment, u"for all"_s);
  EXPECT_EQ(shares.at(1).ResourceType, TNetResourceType::nrPrint);

  const auto list = CreateComputerList();
  EXPECT_EQ(list->GetCount(), 0);
  list->Refresh();
  ASSERT_EQ(list->GetCount(), 1);
  EXPECT_EQ(list->GetItem(0), u"nas"_s);
}

}  // namespace
}  // namespace Tarvo
