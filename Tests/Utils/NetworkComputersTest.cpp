#include "Platform/Network.h"
#include "Support.h"
#include "Utils/ForHosts/NetworkComputers.h"

namespace Tarvo {
namespace {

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

}  // namespace
}  // namespace Tarvo
