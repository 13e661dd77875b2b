// Reading files of 20 MB, by this library and by yaml-cpp: the time, and the most memory in use.
#include "Yaml/YAML.h"

#include <chrono>
#include <random>

#include <QFile>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include "Utils/ReplaceFile.h"
#include "Utils/Text.h"
#include <yaml-cpp/yaml.h>

namespace Tarvo::Yaml {
namespace {

constexpr qsizetype FileSize = 20'000'000;

// A list of records such as build servers keep.
class TRecords {
 public:
  QByteArray MakeYAML() {
    return Make([&](int id) {
      return Format(
          u"- id: %d\n  name: %s %s\n  enabled: %s\n  ratio: %d.%d\n  tags:\n    - %s\n    - %s\n"
          u"  owner:\n    name: %s\n    age: %d\n  note:\n  url: http://example.org/%d\n",
          id, Word(), Word(), Flag(), Number(), Number(), Word(), Word(), Word(), Number(), id);
    });
  }

  QByteArray MakeJSON() {
    const QByteArray items = Make([&](int id) {
      return Format(
          u"{\"id\": %d, \"name\": \"%s %s\", \"enabled\": %s, \"ratio\": %d.%d, \"tags\": [\"%s\", \"%s\"], "
          u"\"owner\": {\"name\": \"%s\", \"age\": %d}, \"note\": null, \"url\": "
          u"\"http://example.org/%d\"},\n",
          id, Word(), Word(), Flag(), Number(), Number(), Word(), Word(), Word(), Number(), id);
    });
    return '[' + items.chopped(2) + ']';
  }

 private:
  QByteArray Make(const auto& makeRecord) {
    QByteArray text;
    for (int id = 1; text.size() < FileSize; ++id) text += makeRecord(id).toUtf8();
    return text;
  }

  int Number() { return int(FRandom() % 90) + 10; }
  QString Flag() { return FRandom() % 2 ? u"true"_s : u"false"_s; }
  QString Word() {
    static const QString words[] = {u"alpha"_s, u"build"_s, u"server"_s, u"queue"_s, u"worker"_s, u"path"_s};
    return words[FRandom() % std::size(words)];
  }

  std::mt19937 FRandom;
};

// Each time in a process of its own: as a program would read the file, and with the memory that it needs.
void Read(benchmark::State& state, const QString& path, const auto& load) {
  for (auto _ : state) {
    int channel[2];
    if (pipe(channel) != 0) return state.SkipWithError("No pipe");
    const pid_t child = fork();
    if (child == 0) {
      const auto begin = std::chrono::steady_clock::now();
      const auto document = load(path);
      const std::chrono::duration<double> time = std::chrono::steady_clock::now() - begin;
      _exit(write(channel[1], &time, sizeof(time)) == sizeof(time) ? 0 : 1);
    }
    close(channel[1]);
    std::chrono::duration<double> time{};
    const bool isRead = read(channel[0], &time, sizeof(time)) == sizeof(time);
    close(channel[0]);
    rusage usage;
    wait4(child, nullptr, 0, &usage);
    if (!isRead) return state.SkipWithError("The file was not read");
    state.SetIterationTime(time.count());
    state.counters["MB"] = double(usage.ru_maxrss) / 1e3;
  }
}

void ReadHere(benchmark::State& state, const QString& path) {
  Read(state, path, [](const QString& name) { return TYAML::LoadFromFile(name); });
}

void ReadWithYamlCpp(benchmark::State& state, const QString& path) {
  Read(state, path, [](const QString& name) { return YAML::LoadFile(name.toStdString()); });
}

}  // namespace
}  // namespace Tarvo::Yaml

int main(int argc, char** argv) {
  using namespace Tarvo;
  using namespace Tarvo::Yaml;
  const QTemporaryDir folder;
  const QString yaml = folder.filePath(u"data.yaml"_s), json = folder.filePath(u"data.json"_s);
  ReplaceFile(yaml, TRecords().MakeYAML());
  ReplaceFile(json, TRecords().MakeJSON());
  const auto add = [](const char* name, const auto& read, const QString& path) {
    benchmark::RegisterBenchmark(name, read, path)
        ->Unit(benchmark::kMillisecond)
        ->UseManualTime()
        ->Iterations(3);
  };
  add("ReadYAML", ReadHere, yaml);
  add("ReadYAMLWithYamlCpp", ReadWithYamlCpp, yaml);
  add("ReadJSON", ReadHere, json);
  add("ReadJSONWithYamlCpp", ReadWithYamlCpp, json);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
