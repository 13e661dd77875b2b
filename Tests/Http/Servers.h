// Servers that the tests start on 127.0.0.1, each on a port that was free.
#pragma once

#include <functional>
#include <list>
#include <thread>
#include <vector>

#include <QTemporaryDir>

#include "Http/Common.h"
#include "Platform/RunningProgram.h"
#include "Support.h"
#include "Utils/Guarded.h"

namespace Tarvo::Http {

// A client may find a proxy in the environment, which would not reach these servers.
class TServerTest : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    for (const char* variable : {"http_proxy", "https_proxy", "all_proxy", "HTTPS_PROXY", "ALL_PROXY"})
      qunsetenv(variable);
  }
};

// A port that nobody else gets. It refuses connections.
class TPort {
 public:
  TPort();
  ~TPort();
  TPort(const TPort&) = delete;
  TPort& operator=(const TPort&) = delete;

  int GetNumber() const { return FNumber; }
  QString GetUrl() const { return u"http://127.0.0.1:"_s + QString::number(FNumber); }

 protected:
  int FSocket;

 private:
  int FNumber;
};

// Takes connections, and reads nothing of what arrives.
class TListener : public TPort {
 public:
  TListener();
};

// A request as it arrived.
struct TReceived {
  QByteArray Method;
  QByteArray Target;
  TNameValues Headers;
  QByteArray Body;
  int Connection = 0;  // counted from 1
};

// Answers with what the function gives, byte for byte. An empty answer closes the connection.
class TTestServer : public TListener {
 public:
  using THandler = std::function<QByteArray(const TReceived& request)>;

  explicit TTestServer(THandler handler);
  ~TTestServer();

  std::vector<TReceived> GetRequests() const { return FRequests.Get(); }

 private:
  void Accept();
  void Serve(int connection, int number);

  THandler FHandler;
  TGuarded<std::vector<TReceived>> FRequests;
  TGuarded<std::vector<int>> FConnections;
  std::list<std::jthread> FThreads;  // of the connections
  std::jthread FAcceptThread;
};

// A whole answer. The headers are lines without their ends.
QByteArray Answer(int status, const QByteArray& body = {}, const std::vector<QByteArray>& headers = {});

// "12029 : Cannot connect." for an error of the client.
template <class F>
QString ErrorOf(F call) {
  try {
    call();
  } catch (const EHttpClientException& error) {
    return QString::number(error.GetErrorCode()) + u' ' + error.GetMessage();
  }
  return u"none"_s;
}

// A real server: TLS and HTTP/2 in front of another one, and a proxy with Basic.
class TRealServer {
 public:
  explicit TRealServer(const TListener& backEnd);
  ~TRealServer();

  QString GetUrl() const { return u"https://127.0.0.1:"_s + QString::number(FTlsPort); }
  QString GetProxyUrl() const { return u"http://127.0.0.1:"_s + QString::number(FProxyPort); }
  // The login of the proxy.
  QString UserName = u"user"_s, Password = u"secret"_s;

 private:
  bool Start(const TListener& backEnd);

  QTemporaryDir FFolder;
  std::unique_ptr<Platform::TRunningProgram> FProgram;
  QByteArray FLog;
  int FTlsPort = 0, FProxyPort = 0;
};

}  // namespace Tarvo::Http
