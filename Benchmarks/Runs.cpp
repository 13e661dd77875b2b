// A loop that sets a variable, against posting and delivering the records of such a run alone. The memory of
// the process is shown, since it must not grow with the number of turns. Then the same in a group, and in an
// action list that the loop calls, which may take three times as long.
#include <QFile>
#include <benchmark/benchmark.h>

#include "Actions/Root.h"
#include "BuiltIn/FlowControl/ForLoop.h"
#include "BuiltIn/FlowControl/GroupAction.h"
#include "BuiltIn/FlowControl/RunActionListAction.h"
#include "BuiltIn/Variables/SetVariableAction.h"
#include "Init/Init.h"
#include "Messaging/Dispatchers.h"
#include "Messaging/Messages.h"
#include "RunProject.h"

using namespace Tarvo;

namespace {

constexpr int Turns = 20000;

// Keeps the records of the first turns, to post them again.
class TRecorder : public IMessageTarget {
 public:
  void HandleMessage(const TCoreMessage& message) override {
    ++Count;
    if (Kept.size() < 1000) Keep(message);
  }
  int Count = 0;
  std::vector<std::function<void(IMessageChannel&)>> Kept;

 private:
  template <class T>
  bool KeepAs(const TCoreMessage& message) {
    if (message.MsgID != T::ID) return false;
    Kept.push_back([record = message.As<T>()](IMessageChannel& channel) { channel.Post(T(record)); });
    return true;
  }
  void Keep(const TCoreMessage& message) {
    KeepAs<TCoreActionStartMessage>(message) || KeepAs<TCoreActionEndMessage>(message) ||
        KeepAs<TCoreActionStatusMessage>(message) || KeepAs<TCoreActionChildrenDoneMessage>(message) ||
        KeepAs<TCoreActionSetLogTitleMessage>(message);
  }
};

struct TListener {
  explicit TListener(const std::shared_ptr<IMessageChannel>& channel) {
    Dispatcher->SetTarget(Recorder);
    Dispatcher->SetChannel(channel);
  }
  ~TListener() { Dispatcher->SetChannel(nullptr); }
  const std::shared_ptr<TRecorder> Recorder = std::make_shared<TRecorder>();
  const std::shared_ptr<TThreadedMessageDispatcher> Dispatcher =
      std::make_shared<TThreadedMessageDispatcher>();
};

double MegabytesInUse() {
  QFile file(QStringLiteral("/proc/self/statm"));
  if (!file.open(QIODevice::ReadOnly)) return 0;
  return file.readAll().split(' ').value(1).toDouble() * 4096 / 1e6;
}

void Put(TObject& object, QStringView name, TVariant value) { object.Put(name, {&value, 1}); }

enum TPlace { InLoop, InGroup, InCalledList };

std::shared_ptr<TKQApplication> MakeLoop(TPlace place = InLoop) {
  const auto instance = NewApplicationInstance();
  instance->SetDisableSaveLogtoArchive(true);
  instance->NewProject();
  instance->GetProject()->GetVariables()->AddVariable({.Name = u"X"_s});
  TTargetCollection& lists = instance->GetProject()->GetRootProject()->GetActionLists();
  const auto loop = New<TKQForLoop>();
  loop->SetParent(lists.GetStartActionList()->GetRootAction());
  Put(*loop, u"ToValue", Turns - 1);
  std::shared_ptr<TKQAction> parent = loop;
  if (place == InGroup) {
    parent = New<TGroupAction>();
    parent->SetParent(loop);
  } else if (place == InCalledList) {
    const auto list = lists.AddNewActionList(u"Called"_s);
    const auto call = New<TRunActionListAction>();
    call->SetActionListID(list->GetTargetID());
    call->SetParent(loop);
    parent = list->GetRootAction();
  }
  const auto action = New<TSetVariableAction>();
  action->SetParent(parent);
  Put(*action, u"VariableName", u"X"_s);
  Put(*action, u"NewValue", u"1"_s);
  return instance;
}

int RunLoop(const std::shared_ptr<TKQApplication>& instance, const TListener& listener) {
  RunProject(instance);
  listener.Dispatcher->WaitUntilDelivered();
  return std::exchange(listener.Recorder->Count, 0);
}

void ForLoop(benchmark::State& state) {
  const auto instance = MakeLoop(TPlace(state.range(0)));
  const TListener listener(instance->GetActionMessageChannel());
  for (auto _ : state) state.counters["records"] = RunLoop(instance, listener);
  state.counters["MB"] = MegabytesInUse();
}
BENCHMARK(ForLoop)
    ->Arg(InLoop)
    ->Arg(InGroup)
    ->Arg(InCalledList)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(5)
    ->Repetitions(3);

void RecordsAlone(benchmark::State& state) {
  const auto instance = MakeLoop();
  int count = 0;
  std::vector<std::function<void(IMessageChannel&)>> records;
  {
    const TListener listener(instance->GetActionMessageChannel());
    count = RunLoop(instance, listener);
    records = listener.Recorder->Kept;
  }
  const auto channel = TMessageChannelFactory::CreateChannel();
  const TListener listener(channel);
  for (auto _ : state) {
    for (int i = 0; i < count; ++i) records[size_t(i) % records.size()](*channel);
    listener.Dispatcher->WaitUntilDelivered();
  }
}
BENCHMARK(RecordsAlone)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5)->Repetitions(3);

}  // namespace

int main(int argc, char** argv) {
  InitCore();
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
