// Reading files of 20 MB, by this library and by yaml-cpp: the time, and the memory that the document takes.
#include "Yaml/YAML.h"

#include <random>

#include <QFile>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <malloc.h>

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

const QString& FileWith(const char* name, QByteArray (TRecords::*make)()) {
  static QTemporaryDir folder;
  static std::map<std::string, QString> files;
  QString& path = files[name];
  if (path.isEmpty()) {
    path = folder.filePath(QString::fromLatin1(name));
    ReplaceFile(path, (TRecords().*make)());
  }
  return path;
}

size_t UsedMemory() {
  const auto info = mallinfo2();
  return info.uordblks + info.hblkhd;
}

void Read(benchmark::State& state, const QString& path, const auto& load) {
  double memory = 0;
  for (auto _ : state) {
    const size_t before = UsedMemory();
    const auto document = load(path);
    state.PauseTiming();  // neither measuring nor freeing is part of it
    memory = double(UsedMemory() - before) / 1e6;
    const_cast<std::remove_const_t<decltype(document)>&>(document) = {};
    state.ResumeTiming();
  }
  state.counters["MB"] = memory;
}

const auto Load = [](const QString& path) { return TYAML::LoadFromFile(path); };
const auto LoadWithYamlCpp = [](const QString& path) { return YAML::LoadFile(path.toStdString()); };

void ReadYAML(benchmark::State& state) { Read(state, FileWith("data.yaml", &TRecords::MakeYAML), Load); }
void ReadYAMLWithYamlCpp(benchmark::State& state) {
  Read(state, FileWith("data.yaml", &TRecords::MakeYAML), LoadWithYamlCpp);
}
void ReadJSON(benchmark::State& state) { Read(state, FileWith("data.json", &TRecords::MakeJSON), Load); }
void ReadJSONWithYamlCpp(benchmark::State& state) {
  Read(state, FileWith("data.json", &TRecords::MakeJSON), LoadWithYamlCpp);
}

BENCHMARK(ReadYAML)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadYAMLWithYamlCpp)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadJSON)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadJSONWithYamlCpp)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Tarvo::Yaml

BENCHMARK_MAIN();
