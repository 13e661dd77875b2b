// The results of 100,000 unit tests, as a test runner writes them: read by the plug-in, and parsed by the XML
// library alone. Reading may take 3 times as long.
#include <QFile>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <libxml/parser.h>

#include "PlugIns/DotNetFramework/NUnitResults.h"
#include "Utils/ReplaceFile.h"

namespace Tarvo {
namespace {

// One test in ten has failed.
QByteArray WriteResults(int tests) {
  QByteArray text = "<test-results date=\"2026-01-02\" time=\"10:00:00\"><results>\n";
  for (int i = 0; i < tests; ++i) {
    const bool hasPassed = i % 10 != 0;
    text += "<test-case name=\"Orders.Tests.Prices.Test" + QByteArray::number(i) +
            "\" executed=\"True\" result=\"" + (hasPassed ? "Success" : "Failure") + "\" success=\"" +
            (hasPassed ? "True" : "False") + "\" time=\"0.012\" asserts=\"1\"";
    text += hasPassed ? " />\n"
                      : "><failure><message><![CDATA[Expected: 1 But was: 2]]></message><stack-trace>"
                        "<![CDATA[at Orders.Tests.Prices.Test() in Prices.cs:line 12]]></stack-trace>"
                        "</failure></test-case>\n";
  }
  return text + "</results></test-results>\n";
}

void Read(benchmark::State& state) {
  const QTemporaryDir folder;
  const QString file = folder.filePath(u"results.xml"_s);
  ReplaceFile(file, WriteResults(int(state.range(0))));
  for (auto _ : state)
    if (std::ssize(TNUnitUtils::LoadNUnitResultsFile(file)) != state.range(0))
      state.SkipWithError("tests are missing");
}

void ParseWithLibraryAlone(benchmark::State& state) {
  const QByteArray text = WriteResults(int(state.range(0)));
  for (auto _ : state) xmlFreeDoc(xmlReadMemory(text.data(), int(text.size()), nullptr, nullptr, 0));
}

BENCHMARK(Read)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(ParseWithLibraryAlone)->Arg(100000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Tarvo

BENCHMARK_MAIN();
