// The loop protocol, and the one of actions that wait.
#include "Actions/BaseIterator.h"
#include "Actions/BaseWaitAction.h"
#include "Actions/TestContext.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;

// Counts from 1 up to a number.
class TTestLoop : public TKQBaseIterator {
 public:
  int Count = 2;
  std::function<void()> OnAdvance = [] {};

 protected:
  bool BeforeFirstIteration() override {
    SetIterationCount(Count);
    return true;
  }
  TVariant GetCurrentValue() override { return qint32(GetCurrentIteration()); }
  void AfterEachIteration() override { OnAdvance(); }
};

struct TLoops : testing::Test {
  TTestList List;
  std::shared_ptr<TTestLoop> Loop = List.Add<TTestLoop>();

  void SetUp() override {
    for (const QString& name : {u"I"_s, u"J"_s}) List.Variables->AddVariable({.Name = name});
    Loop->SetKQVariable(u"I"_s);
  }
  void AddChild(const std::shared_ptr<TKQAction>& parent, const QString& text) {
    List.Add<TTestAction>(parent)->OnExecute = [text](TTestAction& action) {
      action.LogInfo(action.ExpandExpression(text, true));
      return true;
    };
  }
  void AddScript(QStringView event) { Loop->GetScriptByName(event)->SetScript(u"..."_s); }
  std::vector<QString> Log() const { return List.Context->GetLog(); }
  int CountInLog(const QString& line) const { return int(std::ranges::count(Log(), line)); }
};
using Loops = TLoops;

TEST_F(Loops, RunTheirChildrenForEachValue) {
  AddChild(Loop, u"<%I%>"_s);
  EXPECT_TRUE(List.RunAll());
  EXPECT_THAT(Log(), ElementsAre(u"Information: Variable I set to 1"_s, u"Information: <1>"_s,
                                 u"Information: Variable I set to 2"_s, u"Information: <2>"_s,
                                 u"Success: No more items found - iteration ended"_s));
  EXPECT_EQ(Loop->GetStatusText(), u"Completed x 2"_s);
}

TEST_F(Loops, BeginAnewInsideOthers) {
  const auto inner = List.Add<TTestLoop>(Loop);
  inner->SetKQVariable(u"J"_s);
  AddChild(inner, u"<%I%%J%>"_s);
  EXPECT_TRUE(List.RunAll());
  for (const QString& text : {u"<11>"_s, u"<12>"_s, u"<21>"_s, u"<22>"_s})
    EXPECT_EQ(CountInLog(u"Information: "_s + text), 1) << text.toStdString();
}

TEST_F(Loops, NeedNoChildrenAndCanBeLeft) {
  Loop->Count = 5;
  EXPECT_TRUE(List.RunAll());
  EXPECT_EQ(CountInLog(u"Information: Variable I set to 5"_s), 1);

  List.Root->ResetBuildStatus();
  List.Add<TTestAction>(Loop)->OnExecute = [&](TTestAction&) {
    EXPECT_EQ(Loop->GetStatusText(), Format(u"Iteration %d of 5", Loop->GetCurrentIteration()));
    if (Loop->GetCurrentIteration() == 3) Loop->ExitLoop();
    return true;
  };
  EXPECT_TRUE(List.RunAll());
  EXPECT_EQ(Loop->GetStatusText(), u"Completed x 3"_s);
  EXPECT_EQ(CountInLog(u"Information: Variable I set to 5"_s), 1);
}

TEST_F(Loops, SayWhyTheyCannotStart) {
  const auto lastLine = [&] {
    EXPECT_FALSE(List.RunAll());
    return Log().back();
  };
  Loop->SetKQVariable(u"K"_s);
  EXPECT_EQ(lastLine(), u"Error: Iterator variable K has not been defined."_s);
  Loop->SetKQVariable({});
  EXPECT_EQ(lastLine(), u"Error: No variable has been set for the iterator."_s);

  // Also when they try again.
  Loop->Count = 0;
  Loop->SetMaxRetryAttempts(2);
  Loop->SetRetryPauseInterval(0);
  Set(*Loop, u"FailIfNoIterations", u"True"_s);
  EXPECT_EQ(lastLine(), u"Error: Failing because there are no iterations to perform."_s);
  EXPECT_EQ(CountInLog(lastLine()), 6);
  Set(*Loop, u"FailIfNoIterations", u"False"_s);
  Loop->SetKQVariable(u"I"_s);
  AddChild(Loop, u"never"_s);
  EXPECT_TRUE(List.RunAll());
  EXPECT_EQ(CountInLog(u"Information: never"_s), 0);
}

TEST_F(Loops, RepeatOnlyWhatFailed) {
  Loop->SetMaxRetryAttempts(2);
  Loop->SetRetryPauseInterval(0);
  AddChild(Loop, u"<%I%>"_s);
  AddScript(u"OnAfterEachIteration");
  int events = 0, failures = 0;
  List.Context->OnScript = [&](TScriptCall& call) {
    EXPECT_EQ(call.GetValue(u"Iteration"), TVariant(++events));
    return true;
  };
  Loop->OnAdvance = [&] {
    if (failures++ < 1) throw EFailAction(u"busy"_s);
  };
  EXPECT_TRUE(List.RunAll());
  EXPECT_EQ(events, 2);
  EXPECT_EQ(CountInLog(u"Error: busy"_s), 1);
  EXPECT_EQ(CountInLog(u"Information: <2>"_s), 1);
}

TEST_F(Loops, RepeatTheEventBeforeAnIteration) {
  Loop->SetMaxRetryAttempts(2);
  Loop->SetRetryPauseInterval(0);
  AddChild(Loop, u"<%I%>"_s);
  AddScript(u"OnBeforeEachIteration");
  std::vector<int> seen;
  int fails = 2;
  List.Context->OnScript = [&](TScriptCall& call) {
    seen.push_back(call.GetValue(u"Iteration").ToInteger());
    return seen.back() == 1 || fails-- <= 0;
  };
  EXPECT_TRUE(List.RunAll());
  EXPECT_THAT(seen, ElementsAre(1, 2, 2, 2));
  EXPECT_EQ(CountInLog(u"Error: Iterator stopped after 2 iterations"_s), 2);
  EXPECT_EQ(CountInLog(u"Information: <2>"_s), 1);

  // One that always fails uses up the attempts. The next time, the loop starts over.
  List.Root->ResetBuildStatus();
  seen.clear();
  fails = 100;
  EXPECT_FALSE(List.RunAll());
  EXPECT_THAT(seen, ElementsAre(1, 2, 2, 2));
  fails = 0;
  seen.clear();
  EXPECT_TRUE(List.RunAll());
  EXPECT_THAT(seen, ElementsAre(1, 2));
}

// Waiting.

class TTestWait : public TBaseWaitAction {
 public:
  std::function<bool()> OnPoll = [] { return true; };
  int Finalized = 0;
  using TBaseWaitAction::DescribeElapsedTime;

 protected:
  bool ExecuteWaitFunction() override { return OnPoll(); }
  void FinalizeWaitFunction() override { ++Finalized; }
};

struct TWaits : testing::Test {
  TTestList List;
  std::shared_ptr<TTestWait> Wait = List.Add<TTestWait>();

  void SetUp() override { Set(*Wait, u"PollInterval", u"0"_s); }
  std::vector<QString> Log() const { return List.Context->GetLog(); }
};
using Waits = TWaits;

TEST_F(Waits, TellTheTimeInWords) {
  const struct {
    int Seconds;
    QString Text;
  } cases[] = {{0, u"0 seconds"_s},      {1, u"1 second"_s},   {119, u"119 seconds"_s}, {125, u"2 minutes"_s},
               {7199, u"119 minutes"_s}, {7200, u"2 hours"_s}, {86399, u"23 hours"_s},  {90000, u"1 day"_s}};
  for (const auto& [seconds, text] : cases)
    EXPECT_EQ(TTestWait::DescribeElapsedTime(std::chrono::seconds(seconds)), text);
}

TEST_F(Waits, EndWithTheirCondition) {
  int polls = 0;
  Wait->OnPoll = [&] { return ++polls == 3; };
  EXPECT_TRUE(List.RunAll());
  EXPECT_THAT(Log(), ElementsAre(u"Information: Continuing after 0 seconds"_s));
  EXPECT_THAT(List.Context->GetProgress(), ElementsAre(u"Waiting... 0"_s, u"Waiting 0"_s, u"Waiting. 0"_s));

  Wait->OnPoll = []() -> bool { throw std::runtime_error("gone"); };
  EXPECT_FALSE(List.RunAll());
  EXPECT_THAT(Log(), ElementsAre(Log()[0], u"Error: An error occured while waiting : "_s, u"Error: gone"_s));
  EXPECT_EQ(Wait->Finalized, 2);
}

TEST_F(Waits, SkipTheirChildrenAfterATimeOut) {
  List.Add<TTestAction>(Wait)->OnExecute = [](TTestAction&) -> bool { throw EFailAction(u"never"_s); };
  Set(*Wait, u"EnableTimeout", u"True"_s);
  Set(*Wait, u"Timeout", u"0"_s);
  Wait->OnPoll = [] { return false; };
  EXPECT_FALSE(List.RunAll());
  EXPECT_TRUE(Wait->GetTimedOut());
  Set(*Wait, u"FailIfTimedOut", u"False"_s);
  EXPECT_TRUE(List.RunAll());
  EXPECT_THAT(Log(), ElementsAre(u"Information: Timed out after 0 seconds."_s, u"Error: (Failing.)"_s,
                                 u"Information: Timed out after 0 seconds."_s,
                                 u"Information: (Skipping child actions.)"_s));

  Wait->GetScriptByName(u"OnTimedOut")->SetScript(u"..."_s);
  List.Context->OnScript = [](TScriptCall& call) {
    call.SetValue(u"Fail", u"perhaps"_s);
    return true;
  };
  EXPECT_FALSE(List.RunAll());
  EXPECT_EQ(Log().back(), u"Error: Fail parameter must be set to a boolean value"_s);
}

TEST_F(Waits, EndWithAStopThatCameBefore) {
  Set(*Wait, u"PollInterval", u"3600"_s);
  Wait->OnPoll = [&] {
    Wait->StopSignalled();
    return false;
  };
  EXPECT_FALSE(List.RunAll());
  EXPECT_THAT(Log(), ElementsAre(u"Error: Stop signalled."_s, u"Information: Stopped after 0 seconds"_s));
}

}  // namespace
}  // namespace Tarvo
