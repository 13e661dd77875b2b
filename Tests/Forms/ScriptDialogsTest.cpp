// Message boxes that scripts open while a project runs.
#include <QPushButton>
#include <QTest>

#include "Actions/ActionScript.h"
#include "BuiltIn/FlowControl/ParallelGroupAction.h"
#include "Forms/DesktopDialogs.h"
#include "Forms/Forms.h"
#include "PreparedDialogs.h"
#include "Stepping/TestRun.h"
#include "UseDialog.h"

namespace Tarvo {
namespace {

class ScriptDialogs : public TRunTest {
 protected:
  ScriptDialogs() {
    ServeMainThread();
    Application->GetProject()->GetVariables()->AddVariable({.Name = u"r"_s});
    const auto script = Action->GetScriptByName(u"BeforeAction"_s);
    script->SetScriptLanguage(u"JavaScript"_s);
    script->SetScript(u"r = MessageBox('Go on?', 'Question', 4 + 32);"_s);
  }

  const std::shared_ptr<TScriptedAction> Action = Add();
  TDesktopDialogs Dialogs;
  const TDialogsInUse Use{Dialogs};
};

TEST_F(ScriptDialogs, AnswerTheScript) {
  WhenDialogOpens([](QDialog& dialog) { QTest::keyClick(&dialog, Qt::Key_Escape); });
  Run();
  EXPECT_EQ(Application->GetProject()->GetVariables()->GetVariableValue(u"r"_s).ToText(), u"7"_s);
  EXPECT_TRUE(Runner.GetRunResult());
}

TEST_F(ScriptDialogs, LetOtherActionsGoOn) {
  const auto group = Add<TKQParallelGroupAction>();
  Action->SetParent(group);
  std::atomic<bool> isOpen = false, hasOtherEnded = false;
  Add(group)->OnExecute = [&](TScriptedAction& other) {
    while (!isOpen && other.Wait(std::chrono::milliseconds(1))) {
    }
    return hasOtherEnded = true;
  };
  WhenDialogOpens([&](QDialog& dialog) {
    isOpen = true;
    EXPECT_TRUE(QTest::qWaitFor([&] { return hasOtherEnded.load(); }));
    QTest::keyClick(&dialog, Qt::Key_Escape);
  });
  Run();
  EXPECT_TRUE(Runner.GetRunResult());
}

TEST_F(ScriptDialogs, CloseWhenTheirActionIsTerminated) {
  WhenDialogOpens([this](QDialog&) { Runner.TerminateAction(); });
  Run();
  EXPECT_FALSE(Runner.GetRunResult());
  EXPECT_TRUE(QTest::qWaitFor([] { return !QApplication::activeModalWidget(); }));
}

}  // namespace
}  // namespace Tarvo
