// How fast programs start, and how fast their output comes, beside the plain system call and beside Python.
#include <thread>

#include <benchmark/benchmark.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include "Init/Init.h"
#include "Process/Process.h"
#include "Utils/RunProcess.h"

namespace Tarvo {
namespace {

void RunTrue(benchmark::State& state) {
  TKQProcess process;
  process.SetExecutable(u"/bin/true"_s);
  for (auto _ : state) process.Execute();
}

void RunTrueBySystemCall(benchmark::State& state) {
  for (auto _ : state) {
    char program[] = "/bin/true";
    char* arguments[] = {program, nullptr};
    pid_t id = 0;
    int status = 0;
    if (posix_spawn(&id, program, nullptr, nullptr, arguments, environ) != 0 || waitpid(id, &status, 0) < 0)
      state.SkipWithError("it does not start");
  }
}

// 200 MB, in lines of the given length.
QString GetWriter(qint64 length) { return u"yes "_s + QString(length - 1, u'x') + u" | head -c 200000000"_s; }

class TCounter : public IStdIOCallback {
 public:
  void OnStdOutData(TKQProcess&, const QString& text) override { Lines += 1 + text.count(u"\r\n"_s); }
  void OnStdErrData(TKQProcess&, const QString&) override {}

  qint64 Lines = 0;
};

void ReceiveLines(benchmark::State& state) {
  TKQProcess process;
  process.SetExecutable(u"/bin/sh"_s);
  process.SetParams(u"-c \""_s + GetWriter(state.range(0)) + u'"');
  for (auto _ : state) {
    TCounter counter;
    process.Execute(&counter);
    if (counter.Lines != 200000000 / state.range(0)) state.SkipWithError("lines are missing");
  }
}

void ReceiveLinesInPython(benchmark::State& state) {
  const QString script =
      uR"(import subprocess
program = subprocess.Popen(['/bin/sh', '-c', '%s'], stdout=subprocess.PIPE, text=True)
print(sum(1 for line in program.stdout)))"_s;
  const QString parameters = u"-c \""_s + Format(script, GetWriter(state.range(0))) + u'"';
  for (auto _ : state) {
    TStringList output;
    RunProcess(u"python3"_s, parameters, true, {}, &output);
    if (output.GetText().toLongLong() != 200000000 / state.range(0)) state.SkipWithError("lines are missing");
  }
}

BENCHMARK(RunTrue)->UseRealTime()->Unit(benchmark::kMicrosecond)->Iterations(1000);
BENCHMARK(RunTrueBySystemCall)->UseRealTime()->Unit(benchmark::kMicrosecond)->Iterations(1000);
BENCHMARK(ReceiveLines)->Arg(10)->Arg(100)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ReceiveLinesInPython)->Arg(10)->Arg(100)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Tarvo

int main(int argc, char** argv) {
  Tarvo::InitCore();
  benchmark::Initialize(&argc, argv);
  std::thread([] { benchmark::RunSpecifiedBenchmarks(); }).join();  // as actions run, beside the main thread
}
