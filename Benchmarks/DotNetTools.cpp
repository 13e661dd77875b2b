// Actions that run a tool of .NET, against a shell script with the same commands. They may take 1.2 times as
// long.
#include <benchmark/benchmark.h>

#include "Actions/Root.h"
#include "Actions/Service.h"
#include "Init/Init.h"
#include "Packages/List.h"
#include "Packages/LoaderService.h"
#include "Platform/Module.h"
#include "RunProject.h"
#include "Utils/RunProcess.h"

using namespace Tarvo;

namespace {

constexpr int Count = 10;
const QString Tool = u"/usr/lib/mono/4.5/sn.exe"_s;
const QString Assembly = u"/usr/lib/mono/4.5/Mono.Security.dll"_s;

void Put(TObject& object, QStringView name, TVariant value) { object.Put(name, {&value, 1}); }

void RunActions(benchmark::State& state) {
  const auto instance = NewApplicationInstance();
  instance->SetDisableSaveLogtoArchive(true);
  instance->NewProject();
  const auto root =
      instance->GetProject()->GetRootProject()->GetActionLists().GetStartActionList()->GetRootAction();
  for (int i = 0; i < Count; ++i) {
    const auto type = ActionService().FindTypeByName(u"Verify Assembly Strong Name"_s);
    const auto action = std::dynamic_pointer_cast<TKQAction>(type->ActionClass->Create());
    action->SetParent(root);
    Put(*action, u"Assembly", Assembly);
  }
  for (auto _ : state) {
    RunProject(instance);
    if (root->GetErrorCount() > 0) state.SkipWithError("the tool fails");
  }
}

void RunScript(benchmark::State& state) {
  const QString command = u"mono "_s + Tool + u" -v "_s + Assembly + u" || exit 1; "_s;
  for (auto _ : state) {
    TStringList output;
    if (RunProcess(u"/bin/sh"_s, u"-c \""_s + command.repeated(Count) + u'"', true, {}, &output) != 0)
      state.SkipWithError("the tool fails");
  }
}

BENCHMARK(RunActions)->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(3)->Repetitions(3);
BENCHMARK(RunScript)->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(3)->Repetitions(3);

}  // namespace

int main(int argc, char** argv) {
  InitCore();
  const QString plugIn = ExpandPackagePath(u"KQDotNetFrameWork.bpl"_s);
  CorePackageLoaderService().LoadPackages(true, false, {}, plugIn);
  QString error;
  const auto registerOtherTools =
      Platform::FindInModule(Platform::OpenModule(plugIn, error), "RegisterOtherTools");
  if (!registerOtherTools) return 1;
  registerOtherTools();
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
