// A download of 1 GB to a file: the HTTP client beside the curl program, which also starts and ends in that
// time. The memory is what the client needs at most, beyond what the process had before.
#include <thread>

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <netinet/in.h>
#include <signal.h>
#include <sys/socket.h>
#include <unistd.h>

#include "Http/Client.h"
#include "PeakMemory.h"

namespace Tarvo::Http {
namespace {

constexpr qint64 Size = 1 << 30;

// Serves the same gigabyte to everybody, in a process of its own, whose memory and time do not count here.
class TGigabyteServer {
 public:
  TGigabyteServer() : FSocket(socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    bind(FSocket, reinterpret_cast<sockaddr*>(&address), size);
    listen(FSocket, 16);
    getsockname(FSocket, reinterpret_cast<sockaddr*>(&address), &size);
    FUrl = u"http://127.0.0.1:"_s + QString::number(ntohs(address.sin_port));
    FProcess = fork();
    if (FProcess == 0) Serve();
  }
  ~TGigabyteServer() { kill(FProcess, SIGKILL); }

  const QString& GetUrl() const { return FUrl; }

 private:
  [[noreturn]] void Serve() const {
    const QByteArray piece(1 << 20, 'x');
    for (;;) {
      const int connection = accept(FSocket, nullptr, nullptr);
      char request[4096];
      recv(connection, request, sizeof request, 0);
      const QByteArray head =
          "HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: " + QByteArray::number(Size) + "\r\n\r\n";
      send(connection, head.constData(), head.size(), MSG_NOSIGNAL);
      for (qint64 sent = 0; sent < Size; sent += piece.size())
        if (send(connection, piece.constData(), piece.size(), MSG_NOSIGNAL) < 0) break;
      close(connection);
    }
  }

  int FSocket;
  pid_t FProcess;
  QString FUrl;
};

const QString& ServerUrl() {
  static const TGigabyteServer server;
  return server.GetUrl();
}

void DownloadWithClient(benchmark::State& state) {
  const QTemporaryDir folder;
  const auto client = THttpClientFactory::CreateClient(ServerUrl());
  client->SetResponseTimeout(0);
  ForgetPeakMemory();
  const qint64 memory = PeakMemory();
  for (auto _ : state) {
    TRequest request = client->CreateRequest().WillSaveAsFile(folder.filePath(u"file"_s));
    client->Get(request);
  }
  state.counters["memory"] = double(PeakMemory() - memory);
}
BENCHMARK(DownloadWithClient)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

void DownloadWithProgram(benchmark::State& state) {
  const QTemporaryDir folder;
  for (auto _ : state)
    QProcess::execute(u"curl"_s, {u"--silent"_s, u"--output"_s, folder.filePath(u"file"_s), ServerUrl()});
}
BENCHMARK(DownloadWithProgram)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

}  // namespace
}  // namespace Tarvo::Http

BENCHMARK_MAIN();
