// An action whose type is a script of a package, against a built-in one with a script of the same length.
#include <QBuffer>
#include <benchmark/benchmark.h>

#include "Actions/ActionScript.h"
#include "Actions/Root.h"
#include "BuiltIn/FlowControl/ForLoop.h"
#include "BuiltIn/FlowControl/GroupAction.h"
#include "Init/Init.h"
#include "Packages/Service.h"
#include "Packages/UserActions/BaseUserAction.h"
#include "Project/ApplicationInstance.h"
#include "RunProject.h"

using namespace Tarvo;

namespace {

constexpr int Turns = 1000;
const QString Script = QStringLiteral("for (let i = 0; i < 10; ++i) Math.sqrt(i);");

std::shared_ptr<TKQAction> MakeBuiltIn() {
  const auto action = New<TGroupAction>();
  action->GetScriptByName(u"BeforeAction")->SetScript(Script);
  return action;
}

std::shared_ptr<TKQAction> MakeScripted() {
  const QString id = QStringLiteral("{Benchmark}");
  if (!CustomActionServices().GetActionDef(id)) {
    TKQUserActionPackageDef package(QStringLiteral("Benchmark"));
    TKQUserActionDef& type = package.AddAction(QStringLiteral("Compute"));
    type.ActionID = id;
    type.SerializeAs = QStringLiteral("action.compute");
    type.SetActionImplType(TKQUserActionImplType::atScript);
    type.ResetScripts();
    type.Scripts.Find(u"OnExecute")->Code = Script;
    QBuffer content;
    content.open(QIODevice::ReadWrite);
    package.SaveToStream(content);
    content.seek(0);
    CustomActionServices().LoadPackageFromStream(content, QStringLiteral("Benchmark.pkg"));
  }
  const auto action = New<TKQBaseUserAction>();
  action->SetActionTypeID(id);
  return action;
}

void Run(benchmark::State& state, std::shared_ptr<TKQAction> (*make)()) {
  const auto instance = NewApplicationInstance();
  instance->SetDisableSaveLogtoArchive(true);
  instance->NewProject();
  instance->GetProject()->GetVariables()->AddVariable({.Name = QStringLiteral("I")});
  const auto loop = New<TKQForLoop>();
  loop->SetParent(
      instance->GetProject()->GetRootProject()->GetActionLists().GetStartActionList()->GetRootAction());
  loop->SetKQVariable(QStringLiteral("I"));
  TVariant last = Turns;
  loop->Put(u"ToValue", {&last, 1});
  make()->SetParent(loop);
  for (auto _ : state) {
    if (!RunProject(instance)) state.SkipWithError("The run has failed");
  }
}
BENCHMARK_CAPTURE(Run, BuiltInWithScript, MakeBuiltIn)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(Run, TypeOfPackage, MakeScripted)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace

int main(int argc, char** argv) {
  InitCore();
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
  ShutDownCore();
}
