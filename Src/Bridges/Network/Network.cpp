#include "Platform/Network.h"

#include <cerrno>
#include <map>
#include <mutex>
#include <optional>

#include <libsmbclient.h>

#include "Bridges/Network/Discovery.h"

namespace Tarvo {

using Platform::TNetworkShare;

namespace {

constexpr int TimeOut = 5000;  // in milliseconds

// Nobody is asked for a password: what needs one is not listed.
void LogInAsGuest(const char*, const char*, char*, int, char* user, int, char* password, int) {
  *user = *password = '\0';
}

// None when the server cannot be reached.
std::optional<std::vector<TNetworkShare>> ReadShares(const TServerAddress& server) {
  static std::mutex mutex;  // the library is for one thread
  const std::lock_guard lock(mutex);
  const auto free = [](SMBCCTX* context) { smbc_free_context(context, 1); };
  const std::unique_ptr<SMBCCTX, decltype(free)> context(smbc_new_context(), free);
  if (!context) return {};
  smbc_setFunctionAuthData(context.get(), LogInAsGuest);
  smbc_setTimeout(context.get(), TimeOut);
  smbc_setPort(context.get(), server.Port);
  if (!smbc_init_context(context.get())) return {};

  std::vector<TNetworkShare> shares;
  const bool isIPv6 = server.Address.contains(u':');
  const QString address = isIPv6 ? u'[' + server.Address + u']' : server.Address;
  SMBCFILE* const list = smbc_getFunctionOpendir(context.get())(
      context.get(), ("smb://" + address.toLatin1() + '/').constData());
  if (!list) return errno == EACCES || errno == EPERM ? std::optional(shares) : std::nullopt;
  while (const smbc_dirent* entry = smbc_getFunctionReaddir(context.get())(context.get(), list))
    if (entry->smbc_type == SMBC_FILE_SHARE || entry->smbc_type == SMBC_PRINTER_SHARE)
      shares.push_back({QString::fromUtf8(static_cast<const char*>(entry->name)),
                        QString::fromUtf8(entry->comment), entry->smbc_type == SMBC_PRINTER_SHARE});
  smbc_getFunctionClosedir(context.get())(context.get(), list);
  return shares;
}

class TNetworkNeighbours final : public Platform::INetworkNeighbours {
 public:
  std::vector<QString> FindComputers() override {
    FServers = DiscoverServers();
    FShares.clear();
    std::vector<QString> names;
    for (const auto& [name, server] : FServers) names.push_back(name);
    return names;
  }

  bool GetShares(const QString& computer, std::vector<TNetworkShare>& shares) override {
    const auto server = FServers.find(computer);
    if (server == FServers.end()) return false;
    auto known = FShares.find(computer);
    if (known == FShares.end()) known = FShares.emplace(computer, ReadShares(server->second)).first;
    shares = known->second.value_or(std::vector<TNetworkShare>());
    return known->second.has_value();
  }

 private:
  std::map<QString, TServerAddress> FServers;
  std::map<QString, std::optional<std::vector<TNetworkShare>>> FShares;
};

}  // namespace

}  // namespace Tarvo

Tarvo::Platform::INetworkNeighbours* TarvoOpenNetwork() { return new Tarvo::TNetworkNeighbours; }
