#include "Http/Servers.h"

#include <QCryptographicHash>
#include <QFile>
#include <arpa/inet.h>
#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

#include "Utils/ReplaceFile.h"
#include "Utils/RunProcess.h"

namespace Tarvo::Http {

TPort::TPort() : FSocket(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof address;
  Assert(bind(FSocket, reinterpret_cast<sockaddr*>(&address), size) == 0 &&
             getsockname(FSocket, reinterpret_cast<sockaddr*>(&address), &size) == 0,
         "There is no free port");
  FNumber = ntohs(address.sin_port);
}

TPort::~TPort() { close(FSocket); }

TListener::TListener() { Assert(listen(FSocket, 16) == 0, "The port takes no connections"); }

namespace {

// Reads on until the function has found what it waits for in the bytes; False when they end before.
template <class F>
bool ReadUntil(int connection, QByteArray& bytes, F isFound) {
  while (!isFound()) {
    char buffer[65536];
    const ssize_t count = recv(connection, buffer, sizeof buffer, 0);
    if (count <= 0) return false;
    bytes.append(buffer, count);
  }
  return true;
}

bool ReadRequest(int connection, QByteArray& bytes, TReceived& request) {
  qsizetype end = 0;
  if (!ReadUntil(connection, bytes, [&] { return (end = bytes.indexOf("\r\n\r\n")) >= 0; })) return false;
  const QList<QByteArray> lines = bytes.left(end).split('\n');
  request.Method = lines[0].split(' ').value(0);
  request.Target = lines[0].split(' ').value(1);
  for (qsizetype i = 1; i < lines.size(); ++i) {
    const qsizetype colon = lines[i].indexOf(':');
    request.Headers.push_back(
        {QString::fromUtf8(lines[i].left(colon)), QString::fromUtf8(lines[i].mid(colon + 1).trimmed())});
  }
  const qsizetype size = request.Headers.GetValue(u"Content-Length").toLongLong();
  bytes.remove(0, end + 4);
  if (!ReadUntil(connection, bytes, [&] { return bytes.size() >= size; })) return false;
  request.Body = bytes.left(size);
  bytes.remove(0, size);
  return true;
}

}  // namespace

TTestServer::TTestServer(THandler handler)
    : FHandler(std::move(handler)), FAcceptThread([this] { Accept(); }) {}

TTestServer::~TTestServer() {
  shutdown(FSocket, SHUT_RDWR);
  FAcceptThread.join();
  {
    const auto connections = FConnections.Lock();  // while it is locked, none is closed
    for (const int connection : *connections) shutdown(connection, SHUT_RDWR);
  }
  FThreads.clear();
}

void TTestServer::Accept() {
  for (int number = 1;; ++number) {
    const int connection = accept4(FSocket, nullptr, nullptr, SOCK_CLOEXEC);
    if (connection < 0) return;
    FConnections.Lock()->push_back(connection);
    FThreads.emplace_back([=, this] { Serve(connection, number); });
  }
}

void TTestServer::Serve(int connection, int number) {
  QByteArray bytes;
  TReceived request{.Connection = number};
  while (ReadRequest(connection, bytes, request)) {
    FRequests.Lock()->push_back(request);
    const QByteArray answer = FHandler(request);
    if (answer.isEmpty() || send(connection, answer.constData(), answer.size(), MSG_NOSIGNAL) < 0) break;
    request = {.Connection = number};
  }
  auto connections = FConnections.Lock();
  std::erase(*connections, connection);
  close(connection);
}

QByteArray Answer(int status, const QByteArray& body, const std::vector<QByteArray>& headers) {
  QByteArray answer = "HTTP/1.1 " + QByteArray::number(status) + " \r\n";
  for (const QByteArray& header : headers) answer += header + "\r\n";
  return answer + "Content-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body;
}

TRealServer::TRealServer(const TListener& backEnd) {
  const QString parameters =
      u"req -x509 -nodes -newkey ec -pkeyopt ec_paramgen_curve:P-256 -subj /CN=127.0.0.1"
      " -keyout key -out certificate"_s;
  TStringList output;
  Assert(RunProcess(u"openssl"_s, parameters, true, FFolder.path(), &output) == 0,
         "openssl makes no certificate");
  const QByteArray digest = QCryptographicHash::hash(Password.toUtf8(), QCryptographicHash::Sha1).toBase64();
  ReplaceFile(FFolder.filePath(u"users"_s), UserName.toUtf8() + ":{SHA}" + digest);
  // Started by root, the server reads the users as somebody else.
  QFile::setPermissions(FFolder.path(),
                        QFile::permissions(FFolder.path()) | QFile::ReadOther | QFile::ExeOther);

  for (int attempt = 0; attempt < 5; ++attempt)
    if (Start(backEnd)) return;
  throw EAssertionFailed(u"apache2 does not start. "_s + QString::fromUtf8(FLog));
}

TRealServer::~TRealServer() { FProgram->EndTree(); }

// Fails when another program takes a port that was free.
bool TRealServer::Start(const TListener& backEnd) {
  FTlsPort = TPort().GetNumber();
  FProxyPort = TPort().GetNumber();
  // A server that crashed tests leave behind ends in time.
  Platform::TProgramStart start{.Program = u"timeout"_s,
                                .Arguments = {u"600"_s, u"/usr/sbin/apache2"_s, u"-DFOREGROUND"_s}};
  for (const QString& definition :
       {u"FOLDER "_s + FFolder.path(), u"BACK_END "_s + backEnd.GetUrl(),
        u"TLS_PORT "_s + QString::number(FTlsPort), u"PROXY_PORT "_s + QString::number(FProxyPort)})
    start.Arguments.insert(start.Arguments.end(), {u"-C"_s, u"Define "_s + definition});
  start.Arguments.insert(start.Arguments.end(), {u"-f"_s, SourceFolder() + u"/Tests/Http/apache.conf"_s});

  int log[2];
  Assert(pipe2(log, O_CLOEXEC) == 0, "No pipe");
  start.Error = log[1];
  Platform::TStartError error;
  FProgram = Platform::TRunningProgram::Start(start, error);
  close(log[1]);
  Assert(FProgram != nullptr, "There is no apache2");
  FLog.clear();
  char buffer[4096];
  for (ssize_t count;
       !FLog.contains("resuming normal operations") && (count = read(log[0], buffer, sizeof buffer)) > 0;)
    FLog.append(buffer, count);
  close(log[0]);
  return FLog.contains("resuming normal operations");
}

}  // namespace Tarvo::Http
