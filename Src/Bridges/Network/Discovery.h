#pragma once

#include <map>

#include <QString>

namespace Tarvo {

struct TServerAddress {
  QString Address;
  quint16 Port = 0;
};

// The file servers that announce themselves in the local network, by their names.
std::map<QString, TServerAddress> DiscoverServers();

}  // namespace Tarvo
