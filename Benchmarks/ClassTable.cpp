// What a property costs when it is read through the class table.
#include "Utils/Objects/ClassTable.h"

#include <benchmark/benchmark.h>

namespace Tarvo {
namespace {

class TSample : public TObject {
 public:
  static void Describe(TClass<TSample, TObject>& c) {
    c.Property("Text", &TSample::FText);
    c.Property("Number", &TSample::GetNumber, &TSample::SetNumber);
  }
  int GetNumber() const { return FNumber; }
  void SetNumber(int number) { FNumber = number; }

 private:
  QString FText = u"some text"_s;
  int FNumber = 42;
};

void ReadText(benchmark::State& state) {
  const auto object = New<TSample>();
  const TPropertyInfo* property = object->GetClass().FindProperty(u"Text");
  for (auto _ : state) benchmark::DoNotOptimize(property->GetText(*object));
}
BENCHMARK(ReadText);

void ReadNumber(benchmark::State& state) {
  const auto object = New<TSample>();
  const TPropertyInfo* property = object->GetClass().FindProperty(u"Number");
  for (auto _ : state) benchmark::DoNotOptimize(property->GetValue(*object));
}
BENCHMARK(ReadNumber);

void MakeObject(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(New<TSample>());
}
BENCHMARK(MakeObject);

}  // namespace
}  // namespace Tarvo

BENCHMARK_MAIN();
