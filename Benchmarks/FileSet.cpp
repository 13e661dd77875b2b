// Scanning a tree of 200,000 files with one include and one exclude pattern, beside the find program, which
// writes the same files with their sizes and times. The memory is what a scan needs at most, beyond what the
// process had before.
#include "ProjectObjects/FileSets/FileSet.h"

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

#include "Actions/Interfaces.h"
#include "PeakMemory.h"

namespace Tarvo {
namespace {

// 2,000 folders with 100 files each; one folder in ten is called "out".
const QString& Tree() {
  static const auto folder = [] {
    auto tree = std::make_unique<QTemporaryDir>();
    for (int i = 0; i < 2000; ++i) {
      const QString name = i % 10 == 0 ? u"out"_s : u"folder"_s + QString::number(i % 10);
      const QString path = tree->filePath(u"part"_s + QString::number(i / 10) + u'/' + name);
      QDir().mkpath(path);
      for (int j = 0; j < 100; ++j) {
        QFile file(path + u"/source"_s + QString::number(j) + u".txt"_s);
        if (file.open(QIODevice::WriteOnly)) file.write("text");
      }
    }
    return tree;
  }();
  static const QString path = folder->path();
  return path;
}

class TNoAction : public IKQActionInternal {
 public:
  bool TryExpandExpression(const QString&, const QString& value, QString& result, bool) override {
    result = value;
    return true;
  }
  QString SafeExpandExpression(const QString& value, bool) const override { return value; }
  void SendMessage(const QString&, TStatusTag) override {}
  bool IsStopSignalled() const override { return false; }
  TVariant GetVariableValue(const QString&) const override { return {}; }
};

void Scan(benchmark::State& state, const QString& mask) {
  const auto fileSet = New<TKQFileSetObject>();
  fileSet->SetBaseDirectory(Tree());
  const auto pattern = fileSet->GetPatternList().AddFileSetPattern();
  pattern->SetItem(mask);
  pattern->SetRecurse(true);
  fileSet->GetExcludePatternList().AddFileSetPattern()->SetItem(u"out\\"_s);
  TNoAction action;
  ForgetPeakMemory();
  const qint64 memory = PeakMemory();
  for (auto _ : state) fileSet->RefreshFileSet(action);
  state.counters["memory"] = double(PeakMemory() - memory);
  state.counters["files"] = double(fileSet->GetCount());
}

void FindNothing(benchmark::State& state) { Scan(state, u"*.cpp"_s); }
BENCHMARK(FindNothing)->Unit(benchmark::kMillisecond)->UseRealTime();

void FindWithFileSet(benchmark::State& state) { Scan(state, u"*.txt"_s); }
BENCHMARK(FindWithFileSet)->Unit(benchmark::kMillisecond)->UseRealTime();

// What it writes goes nowhere.
void FindWithProgram(benchmark::State& state) {
  for (auto _ : state) {
    QProcess find;
    find.setStandardOutputFile(QProcess::nullDevice());
    find.start(u"find"_s, {u"-L"_s, Tree(), u"-name"_s, u"out"_s, u"-prune"_s, u"-o"_s, u"-name"_s,
                           u"*.txt"_s, u"-printf"_s, u"%p %s %T@\\n"_s});
    find.waitForFinished(-1);
  }
}
BENCHMARK(FindWithProgram)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace Tarvo

BENCHMARK_MAIN();
