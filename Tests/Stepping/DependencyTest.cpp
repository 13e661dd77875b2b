// Action lists that an action calls: what runs before them, and what goes in and out of them.
#include "Stepping/TestRun.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;

class CalledLists : public TRunTest {
 protected:
  CalledLists() {
    Texts->FTexts = &Log;
    TextDispatcher->SetTarget(Texts);
    TextDispatcher->SetChannel(Application->GetActionMessageChannel());
  }
  ~CalledLists() override { TextDispatcher->SetChannel(nullptr); }

  void DependOn(const QString& list, const QString& other) {
    const auto dependency = New<TTargetDependency>();
    dependency->SetTargetID(List(other)->GetTargetID());
    List(list)->GetDependencies()->GetItems().push_back(dependency);
  }
  // The project runs one action, which calls the list.
  void Call(const QString& list, const std::shared_ptr<TTargetParamValueList>& params) {
    Add()->OnExecute = [=, this](TScriptedAction& action) {
      TTargetDependencyRunner runner(TTargetDependencyRunner::SettingsOfCall(*action.GetActionContext()),
                                     Self(action));
      return runner.Run(List(list), *params).Success;
    };
    Run();
    TextDispatcher->WaitUntilDelivered();
  }

  struct TTexts : IMessageTarget {
    void HandleMessage(const TCoreMessage& message) override {
      if (message.MsgID == TCoreActionStatusMessage::ID)
        FTexts->push_back(message.As<TCoreActionStatusMessage>().MessageText.toStdString());
    }
    std::vector<std::string>* FTexts = nullptr;
  };
  std::vector<std::string> Log;
  const std::shared_ptr<TTexts> Texts = std::make_shared<TTexts>();
  const std::shared_ptr<TThreadedMessageDispatcher> TextDispatcher =
      std::make_shared<TThreadedMessageDispatcher>();
};

TEST_F(CalledLists, RunAfterWhatTheyDependOn) {
  for (const QString& name : {u"A"_s, u"B"_s, u"C"_s, u"D"_s}) {
    const auto action = New<TScriptedAction>();
    action->SetParent(List(name)->GetRootAction());
    action->OnExecute = [name](TScriptedAction& self) {
      self.LogInfo(u"run "_s + name);
      return true;
    };
  }
  DependOn(u"A"_s, u"B"_s);
  DependOn(u"A"_s, u"C"_s);
  DependOn(u"B"_s, u"D"_s);
  DependOn(u"C"_s, u"D"_s);
  Call(u"A"_s, New<TTargetParamValueList>());
  EXPECT_TRUE(Runner.GetRunResult());
  EXPECT_THAT(
      Log, ElementsAre("Running Dependencies For [A]", "1. D", "2. B", "3. D", "4. C", "run D", "run B",
                       "Skipping Action List [D]. It has already run in this call chain.", "run C", "run A"));
}

TEST_F(CalledLists, TakeAndGiveValues) {
  const auto variables = Application->GetProject()->GetVariables();
  variables->AddVariable({.Name = u"IN"_s});
  variables->AddVariable({.Name = u"OUT"_s});
  variables->AddVariable({.Name = u"SECRET"_s, .Type = TVariableType::btPassword});
  variables->SetVariableValue(u"IN"_s, u"seven"_s);
  variables->SetVariableValue(u"SECRET"_s, u"hunter2"_s);

  List(u"A"_s)->GetParameters()->AddNewParameter(u"P"_s);
  const auto action = New<TScriptedAction>();
  action->SetParent(List(u"A"_s)->GetRootAction());
  action->OnExecute = [](TScriptedAction& self) {
    self.GetVariableNameSpace()->SetVariableValue(u"P"_s, self.ExpandExpression(u"%P%!"_s, true));
    return true;
  };
  const auto params = New<TTargetParamValueList>();
  const auto value = New<TTargetParamValue>();
  value->SetVariableName(u"P"_s);
  value->SetValue(u"%IN% %SECRET%"_s);
  value->SetOutVariableName(u"OUT"_s);
  params->Add(value);
  Call(u"A"_s, params);
  EXPECT_EQ(variables->GetVariableValue(u"OUT"_s).ToText(), u"seven hunter2!");
  ASSERT_EQ(Log.size(), 2u);
  EXPECT_EQ(Log[0].find("Parameter: [P] = [seven "), 0u);
  for (const std::string& line : Log) EXPECT_EQ(line.find("hunter2"), std::string::npos) << line;
}

}  // namespace
}  // namespace Tarvo
