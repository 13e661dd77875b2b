#include "Bridges/Network/Discovery.h"

#include <chrono>
#include <memory>

#include <avahi-client/client.h>
#include <avahi-client/lookup.h>
#include <avahi-common/address.h>
#include <avahi-common/simple-watch.h>

namespace Tarvo {

namespace {

using namespace std::chrono_literals;

constexpr auto LongestSearch = 5s;

// Goes through the announcements that there are, and asks for the address behind each.
class TDiscovery {
 public:
  std::map<QString, TServerAddress> Run() {
    const std::unique_ptr<AvahiSimplePoll, decltype(&avahi_simple_poll_free)> poll(avahi_simple_poll_new(),
                                                                                   avahi_simple_poll_free);
    int error = 0;
    const std::unique_ptr<AvahiClient, decltype(&avahi_client_free)> client(
        avahi_client_new(avahi_simple_poll_get(poll.get()), AvahiClientFlags(0), OnClient, this, &error),
        avahi_client_free);
    // The client owns the browser.
    if (!client || !avahi_service_browser_new(client.get(), AVAHI_IF_UNSPEC, AVAHI_PROTO_UNSPEC, "_smb._tcp",
                                              nullptr, AvahiLookupFlags(0), OnService, this))
      return {};
    const auto end = std::chrono::steady_clock::now() + LongestSearch;
    while (!FHasFailed && (!FKnowsAll || FWaiting > 0) && std::chrono::steady_clock::now() < end)
      if (avahi_simple_poll_iterate(poll.get(), 100) != 0) break;
    return std::move(FServers);
  }

 private:
  static void OnClient(AvahiClient*, AvahiClientState state, void* discovery) {
    if (state == AVAHI_CLIENT_FAILURE) static_cast<TDiscovery*>(discovery)->FHasFailed = true;
  }

  static void OnService(AvahiServiceBrowser* browser, AvahiIfIndex interface, AvahiProtocol protocol,
                        AvahiBrowserEvent event, const char* name, const char* type, const char* domain,
                        AvahiLookupResultFlags, void* data) {
    auto& discovery = *static_cast<TDiscovery*>(data);
    if (event == AVAHI_BROWSER_FAILURE) discovery.FHasFailed = true;
    if (event == AVAHI_BROWSER_ALL_FOR_NOW) discovery.FKnowsAll = true;
    if (event == AVAHI_BROWSER_NEW &&
        avahi_service_resolver_new(avahi_service_browser_get_client(browser), interface, protocol, name, type,
                                   domain, AVAHI_PROTO_UNSPEC, AvahiLookupFlags(0), OnAddress, data))
      ++discovery.FWaiting;
  }

  static void OnAddress(AvahiServiceResolver* resolver, AvahiIfIndex, AvahiProtocol, AvahiResolverEvent event,
                        const char*, const char*, const char*, const char* host, const AvahiAddress* address,
                        uint16_t port, AvahiStringList*, AvahiLookupResultFlags, void* data) {
    auto& discovery = *static_cast<TDiscovery*>(data);
    --discovery.FWaiting;
    if (event == AVAHI_RESOLVER_FOUND) {
      char text[AVAHI_ADDRESS_STR_MAX];
      avahi_address_snprint(text, sizeof text, address);
      // A computer may announce itself with several addresses. IPv4 needs no interface to be reached.
      TServerAddress& server = discovery.FServers[QString::fromUtf8(host).section(u'.', 0, 0)];
      if (server.Address.isEmpty() || address->proto == AVAHI_PROTO_INET)
        server = {QString::fromLatin1(text), port};
    }
    avahi_service_resolver_free(resolver);
  }

  std::map<QString, TServerAddress> FServers;
  bool FHasFailed = false, FKnowsAll = false;
  int FWaiting = 0;  // for addresses
};

}  // namespace

std::map<QString, TServerAddress> DiscoverServers() { return TDiscovery().Run(); }

}  // namespace Tarvo
