// How fast the action "Run Program" is beside a shell, and how fast the output of a program comes without a
// log, beside Python. The action may take no longer than the shell.
#include <cstdlib>

#include <QFile>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

#include "Init/Init.h"
#include "Packages/Service.h"
#include "Process/Process.h"
#include "Project/ApplicationInstance.h"
#include "RunProject.h"
#include "Utils/Path.h"
#include "Utils/RunProcess.h"

namespace Tarvo {
namespace {

constexpr QStringView Project =
    uR"(project
begin
  variables
  begin
    variable
    begin
      name = I
    end
  end
  target
  begin
    name = Default
    rootaction
    begin
      action.forloop
      begin
        kqvariable = I
        fromvalue = 1
        tovalue = %d
        action.program
        begin
          as.program = %s
          as.arguments = "%s"
        end
      end
    end
  end
end
)";

// With a log beside the project.
void RunAction(benchmark::State& state, int times, const QString& program, const QString& arguments) {
  const QTemporaryDir folder;
  QFile file(folder.filePath(u"P.orp5"_s));
  if (!file.open(QIODevice::WriteOnly)) return state.SkipWithError("there is no project");
  file.write(Format(Project, times, program, arguments).toUtf8());
  file.close();
  const auto instance = NewApplicationInstance();
  instance->LoadProject(file.fileName());
  instance->ResetVariables();
  for (auto _ : state)
    if (!RunProject(instance)) state.SkipWithError("the run has failed");
}

void RunShell(benchmark::State& state, const char* command) {
  for (auto _ : state)
    if (std::system(command) != 0) state.SkipWithError("the shell has failed");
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

BENCHMARK_CAPTURE(RunAction, Programs, 500, u"/bin/true"_s, {})->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(RunShell, Programs, "bash -c 'for i in {1..500}; do /bin/true; done'")
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(RunAction, Lines, 1, u"seq"_s, u"200000"_s)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(RunShell, Lines, "bash -c 'seq 200000 | while read line; do :; done'")
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK(ReceiveLines)->Arg(10)->Arg(100)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ReceiveLinesInPython)->Arg(10)->Arg(100)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Tarvo

int main(int argc, char** argv) {
  using namespace Tarvo;
  InitCore();
  CustomActionServices().LoadPackages({}, false, TPathUtils::GetAppPath() + u"Examples.pkg"_s);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
  ShutDownCore();
}
