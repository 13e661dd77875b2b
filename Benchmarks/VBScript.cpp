// Loops and calls in VBScript beside the same in Python, whose start is not measured, and what a short script
// costs from its text to its end.
#include <QProcess>
#include <benchmark/benchmark.h>

#include "Init/Init.h"
#include "Scripting/VBScript/Interpreter.h"
#include "Utils/Text.h"

using namespace Tarvo;

namespace {

constexpr int Turns = 1'000'000;

constexpr QStringView VBScriptText =
    uR"(
Sub Count(turns)
  Dim i
  i = 0
  While i < turns
    i = i + 1
  Wend
End Sub
Sub Add(turns)
  Dim i, sum
  For i = 1 To turns
    sum = sum + i
  Next
End Sub
Function Fib(n)
  If n < 2 Then
    Fib = n
  Else
    Fib = Fib(n - 1) + Fib(n - 2)
  End If
End Function
)";

constexpr QStringView PythonText =
    uR"(
import time
def Count(turns):
    i = 0
    while i < turns:
        i = i + 1
def Add(turns):
    sum = 0
    for i in range(1, turns + 1):
        sum = sum + i
def Fib(n):
    if n < 2:
        return n
    return Fib(n - 1) + Fib(n - 2)
begin = time.perf_counter()
)";

void InVBScript(benchmark::State& state, const QString& procedure, int argument) {
  TVBScript script(std::make_shared<TScriptContext>(QString()));
  script.Compile(u"Benchmark"_s, VBScriptText.toString());
  for (auto _ : state) {
    TVariant value = argument;
    script.Call(procedure, {&value, 1});
  }
}

void InPython(benchmark::State& state, const QString& function, int argument) {
  const QString text =
      PythonText.toString() + Format(u"%s(%d)\nprint(time.perf_counter() - begin)", function, argument);
  for (auto _ : state) {
    QProcess python;
    python.start(u"python3"_s, {u"-c"_s, text});
    python.waitForFinished();
    state.SetIterationTime(python.readAll().trimmed().toDouble());
  }
}

void RegisterPair(const char* name, int argument) {
  const QString procedure = QString::fromLatin1(name);
  benchmark::RegisterBenchmark((name + std::string("/VBScript")).c_str(), InVBScript, procedure, argument)
      ->Unit(benchmark::kMillisecond);
  benchmark::RegisterBenchmark((name + std::string("/Python")).c_str(), InPython, procedure, argument)
      ->Unit(benchmark::kMillisecond)
      ->UseManualTime()
      ->Iterations(10);
}

void ShortScript(benchmark::State& state) {
  for (auto _ : state) {
    TVBScript script(std::make_shared<TScriptContext>(QString()));
    script.Compile(u"Event"_s, u"Sub OnEvent\nx = 1\nIf x = 1 Then x = Left(\"abc\", 2) & x\nEnd Sub"_s);
    script.Run();
    script.Call(u"OnEvent");
  }
}
BENCHMARK(ShortScript);

}  // namespace

int main(int argc, char** argv) {
  InitCore();
  RegisterPair("Count", Turns);
  RegisterPair("Add", Turns);
  RegisterPair("Fib", 25);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
