// What expanding a text costs, beside a search and replace written by hand for the same text.
#include <benchmark/benchmark.h>

#include "Init/Init.h"
#include "Utils/Text.h"
#include "VariableLookup/ExpressionExpander.h"
#include "Variables/Namespace.h"

namespace Tarvo {
namespace {

const QString Text = u"Build %NAME% in %DIR%"_s;

std::shared_ptr<TVariableNamespace> Variables(int count = 0) {
  auto variables = New<TVariableNamespace>();
  variables->SetNameSpaceScope(TVariableScope::vtProject);
  variables->AddVariable({.Name = u"NAME"_s, .Type = TVariableType::btString, .DefaultValue = u"tarvo"_s});
  variables->AddVariable({.Name = u"DIR"_s, .Type = TVariableType::btString, .DefaultValue = u"/work/out"_s});
  for (int i = 0; i < count; ++i) variables->AddVariable({.Name = u"VARIABLE"_s + QString::number(i)});
  return variables;
}

void Expand(benchmark::State& state, const QString& text) {
  const auto variables = Variables();
  for (auto _ : state)
    benchmark::DoNotOptimize(TExpressionExpander::ExpandExpression(nullptr, variables.get(), text, true));
}

void ExpandTwoVariables(benchmark::State& state) { Expand(state, Text); }
BENCHMARK(ExpandTwoVariables);

void SearchAndReplaceByHand(benchmark::State& state) {
  const QString name = u"tarvo"_s, folder = u"/work/out"_s;
  for (auto _ : state) {
    QString text = Text;
    text.replace(u"%NAME%"_s, name).replace(u"%DIR%"_s, folder);
    benchmark::DoNotOptimize(text);
  }
}
BENCHMARK(SearchAndReplaceByHand);

const QString PlainText = u"A text of an action without any reference. "_s.repeated(25);

void ExpandPlainText(benchmark::State& state) { Expand(state, PlainText); }
BENCHMARK(ExpandPlainText);

void ScanPlainText(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(PlainText.contains(u'%') || PlainText.contains(u'$'));
}
BENCHMARK(ScanPlainText);

// The argument is the number of variables in each of four namespaces.
void LookUpThroughFourNamespaces(benchmark::State& state) {
  std::vector<std::shared_ptr<TVariableNamespace>> chain;
  for (int i = 0; i < 4; ++i) {
    chain.push_back(Variables(int(state.range(0))));
    if (i > 0) chain[i]->SetParentNamespace(chain[i - 1]);
  }
  chain[0]->AddVariable({.Name = u"OUTERMOST"_s});
  for (auto _ : state) benchmark::DoNotOptimize(chain[3]->ResolveVariable(u"Outermost"_s));
}
BENCHMARK(LookUpThroughFourNamespaces)->Arg(10)->Arg(1000)->Arg(100000);

}  // namespace
}  // namespace Tarvo

int main(int argc, char** argv) {
  Tarvo::InitCore();
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
