// What a search costs more than one by PCRE2 itself. Each turn searches all lines of a log of 10 MB.
#define PCRE2_CODE_UNIT_WIDTH 16

#include "Utils/RegularExpression.h"

#include <benchmark/benchmark.h>
#include <pcre2.h>

#include "Utils/Text.h"

namespace Tarvo {
namespace {

const QString Patterns[] = {u"error (CS|MS)\\d+: .*\\.cpp$"_s, u"(\\w)=(\\d+)"_s, u"^\\[\\d+\\].*warning"_s};

const std::vector<QString>& LogLines() {
  static const std::vector<QString> lines = [] {
    const QString kinds[] = {
        u"info: compiled Main.cpp in %d ms"_s, u"warning: unused value x%d, see größe.txt"_s,
        u"error CS%d: cannot open Source.cpp"_s, u"command line: -O2 -Dsize=%d -o out.o"_s};
    std::vector<QString> result;
    for (qsizetype size = 0, number = 0; size < (10 << 20); size += result.back().size() + 2, ++number)
      result.push_back(u'[' + QString::number(number) + u"] 2026-01-31 12:00:00 "_s +
                       Format(kinds[number % std::size(kinds)], number));
    return result;
  }();
  return lines;
}

void Facade(benchmark::State& state) {
  const TRegularExpression expression(Patterns[state.range(0)]);
  int found = 0;
  for (auto _ : state)
    for (const QString& line : LogLines()) found += expression.IsMatch(line);
  benchmark::DoNotOptimize(found);
}
BENCHMARK(Facade)->DenseRange(0, 2)->Unit(benchmark::kMillisecond);

// With the options of the facade. "Checked" lets the engine make sure that each line is valid text, which the
// facade does itself.
void Direct(benchmark::State& state, uint32_t options) {
  const QString& pattern = Patterns[state.range(0)];
  int error = 0;
  size_t offset = 0;
  pcre2_compile_context* context = pcre2_compile_context_create(nullptr);
  pcre2_set_newline(context, PCRE2_NEWLINE_ANY);
  pcre2_code* code = pcre2_compile(reinterpret_cast<PCRE2_SPTR>(pattern.utf16()), pattern.size(), PCRE2_UTF,
                                   &error, &offset, context);
  pcre2_jit_compile(code, PCRE2_JIT_COMPLETE);
  pcre2_match_data* data = pcre2_match_data_create(1, nullptr);
  int found = 0;
  for (auto _ : state)
    for (const QString& line : LogLines())
      found += pcre2_match(code, reinterpret_cast<PCRE2_SPTR>(line.utf16()), line.size(), 0, options, data,
                           nullptr) >= 0;
  benchmark::DoNotOptimize(found);
  pcre2_match_data_free(data);
  pcre2_code_free(code);
  pcre2_compile_context_free(context);
}
BENCHMARK_CAPTURE(Direct, Checked, 0)->DenseRange(0, 2)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Direct, Unchecked, PCRE2_NO_UTF_CHECK)->DenseRange(0, 2)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Tarvo

BENCHMARK_MAIN();
