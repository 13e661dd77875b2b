// Which engine a script gets, how it is ended from outside, and the names that all scripts see.
#include "Actions/ActionScript.h"
#include "Actions/BreakPoint.h"
#include "Scripting/Provider.h"
#include "Scripting/Service.h"
#include "Stepping/TestRun.h"
#include "Utils/StringList.h"

namespace Tarvo {

enum class TTestColour { tcRed, tcGreen, tcBlue };

namespace {

// Its scripts wait until they are interrupted.
class TWaitingEngine : public IKQActionScriptEngine {
 public:
  explicit TWaitingEngine(std::stop_token stop) : FStop(std::move(stop)) {}
  void SetDisableDebugger(bool) override {}
  void SetDisableVariables(bool) override {}
  void AddItem(const QString&, const std::shared_ptr<IDispatch>&, bool) override {}
  bool EvaluateScript(const QString&, const QString&) override {
    Wait();
    throw EException(u"Interrupted."_s);
  }
  bool ExecuteScript(TScriptCall&, const QString&) override {
    Wait();
    return false;
  }
  bool ExecuteScript(TPackageScript&, const QString&, const QString&) override { return false; }
  std::optional<TScriptSyntaxError> CheckScriptSyntax(const QString&) override { return {}; }

 private:
  void Wait() {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any().wait(lock, FStop, [] { return false; });
  }
  const std::stop_token FStop;
};

class TWaitingLanguage : public TKQScriptEngineClass {
 public:
  QString EngineLanguage() const override { return u"Waiting"_s; }
  std::shared_ptr<IKQActionScriptEngine> Create(TKQAction*, std::stop_token stop) const override {
    return std::make_shared<TWaitingEngine>(std::move(stop));
  }
  QString GetCommentToken() const override { return u"#"_s; }
  QString GetScriptHeader(const QString&, const TScriptParams&, bool) const override { return {}; }
  QString GetScriptFooter() const override { return {}; }
  QString GetActionDefScriptProcHeader(const QString&, const QString&, const TStringList&) const override {
    return {};
  }
  QString GetActionDefScriptFunctionHeader(const QString&, const QString&,
                                           const TStringList&) const override {
    return {};
  }
  QString GetScriptFunctionFooter() const override { return {}; }
};

TEST(Provider, KnowsOneEngineForEachLanguage) {
  TKQScriptEngineProvider provider;
  const auto language = std::make_shared<TWaitingLanguage>();
  provider.RegisterEngineClass(language);
  provider.RegisterEngineClass(std::make_shared<TWaitingLanguage>());
  EXPECT_EQ(provider.GetEngineClass(u"WAITING"), language);
  EXPECT_THAT(provider.GetLanguages(), testing::ElementsAre(u"Waiting"_s));
  EXPECT_EQ(MessageOf([&] { provider.GetScriptEngine(u"Klingon"_s, nullptr); }),
            u"No script engine registered for language : Klingon. There are: Waiting"_s);
}

TEST(Provider, InterruptsOnlyTheScriptsOfTheActionThatRunNow) {
  TKQScriptEngineProvider provider;
  provider.RegisterEngineClass(std::make_shared<TWaitingLanguage>());
  const auto action = New<TScriptedAction>(), other = New<TScriptedAction>();
  auto engine = provider.GetScriptEngine(u"waiting"_s, action.get());
  EXPECT_TRUE(provider.IsScriptRunning(*action));
  EXPECT_FALSE(provider.IsScriptRunning(*other));
  provider.InterruptScripts(*action);
  EXPECT_NE(MessageOf([&] { engine->EvaluateScript({}, {}); }), QString());
  engine = nullptr;
  EXPECT_FALSE(provider.IsScriptRunning(*action));

  engine = provider.GetScriptEngine(u"waiting"_s, action.get());
  std::atomic<bool> isDone = false;
  std::jthread script([&] {
    MessageOf([&] { engine->EvaluateScript({}, {}); });
    isDone = true;
  });
  provider.InterruptScripts(*other);
  EXPECT_FALSE(isDone);
  provider.InterruptScripts(*action);
}

// Each of the scripts runs until the host ends it; the action does not run.
TEST_F(TRunTest, TerminatesScriptsOfEveryAction) {
  ScriptEngines().RegisterEngineClass(std::make_shared<TWaitingLanguage>());
  bool hasRun = false;
  const auto action = Add();
  action->OnExecute = [&](TScriptedAction&) { return hasRun = true; };
  for (const QString& event : {u"Condition"_s, u"BeforeAction"_s}) {
    const auto script = action->GetScriptByName(event);
    script->SetScriptLanguage(u"Waiting"_s);
    script->SetScript(u"wait"_s);
    Runner.Run();
    Wait([this] { return Runner.GetState().CanTerminateAction; });
    Runner.TerminateAction();
    WaitForEnd();
    EXPECT_FALSE(hasRun || Runner.GetRunResult()) << event.toStdString();
    script->SetScript({});
  }

  action->CreateBreakPoint();
  action->GetBreakPoint()->Condition = u"wait"_s;
  action->GetBreakPoint()->ConditionLang = u"Waiting"_s;
  Runner.Run();
  Wait([this] { return Runner.GetState().CanTerminateAction; });
  Runner.TerminateAction();
  WaitForEnd();
  EXPECT_FALSE(hasRun);
}

TEST(Names, AreRegisteredForAllScripts) {
  TCoreScriptingService service;
  service.RegisterSetConstants<TTestColour>();
  EXPECT_EQ(*FindName(service.GetNames()->Constants, u"TCBLUE"), TVariant(4));
  service.RegisterEnumConstants<TTestColour>();
  EXPECT_EQ(*FindName(service.GetNames()->Constants, u"tcBlue"), TVariant(2));

  const std::shared_ptr<IDispatch> first = New<TScriptedAction>(), second = New<TScriptedAction>();
  service.RegisterGlobalObject(u"Thing"_s, first);
  service.RegisterGlobalObject(u"thing"_s, second);
  EXPECT_EQ(*FindName(service.GetNames()->GlobalObjects, u"Thing"), first);
}

}  // namespace
}  // namespace Tarvo
