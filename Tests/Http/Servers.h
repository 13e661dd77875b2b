// Servers that the tests start on 127.0.0.1, each on a port that was free.
#pragma once

#include <atomic>
#include <functional>
#include <list>
#include <thread>
#include <vector>

#include <QProcess>
#include <QTemporaryDir>

#include "Http/Common.h"
#include "Support.h"
#include "Utils/Guarded.h"

namespace Tarvo::Http {

// A port to which one can connect. Nobody reads what arrives.
class TListener {
 public:
  TListener();
  ~TListener();
  TListener(const TListener&) = delete;
  TListener& operator=(const TListener&) = delete;

  int GetPort() const { return FPort; }
  QString GetUrl() const { return u"http://127.0.0.1:"_s + QString::number(FPort); }

 protected:
  int FSocket;
  int FPort = 0;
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
  ~TRealServer() { Stop(); }

  QString GetUrl() const { return u"https://127.0.0.1:"_s + QString::number(FTlsPort); }
  QString GetProxyUrl() const { return u"http://127.0.0.1:"_s + QString::number(FProxyPort); }
  // The login of the proxy.
  QString UserName = u"user"_s, Password = u"secret"_s;

 private:
  bool Start(const TListener& backEnd);
  void Stop();

  QTemporaryDir FFolder;
  QProcess FProcess;
  QByteArray FLog;
  int FTlsPort = 0, FProxyPort = 0;
};

}  // namespace Tarvo::Http
