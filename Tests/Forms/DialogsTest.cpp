// The dialogs of the desktop, used by keys.
#include <thread>

#include <QAbstractButton>
#include <QDir>
#include <QFileDialog>
#include <QLineEdit>
#include <QMainWindow>
#include <QTemporaryDir>
#include <QTest>

#include "EveryPage.h"
#include "Forms/DesktopDialogs.h"
#include "Forms/Forms.h"
#include "OwnMachine.h"
#include "Support.h"
#include "UseDialog.h"
#include "Utils/MainThread.h"
#include "Utils/Objects/IoC.h"
#include "Utils/ReplaceFile.h"

namespace Tarvo {
namespace {

using enum TDialogButton;

class HostWithWindows : public testing::Test {
 protected:
  // Asks from another thread, as runs do, while the main thread runs Qt's event loop.
  template <class F>
  auto AskFromRun(F ask) {
    decltype(ask()) answer{};
    std::atomic<bool> hasAnswered = false;
    const std::jthread run([&] {
      answer = ask();
      TMainThread::RunAndWait([] {});  // the host still serves the run
      hasAnswered = true;
      TMainThread::Queue([] { QApplication::exit(); });
    });
    QApplication::exec();
    EXPECT_TRUE(hasAnswered) << "The host has ended with its last dialog.";
    TMainThread::WaitUntil([&] { return hasAnswered.load(); });
    return answer;
  }
};

// In a process of its own, since dialogs are registered once and for all.
TEST_F(HostWithWindows, LetsRunsAskTheUser) { RunTestsIn(u"env"_s, {}, u"*DISABLED_LetsRunsAskTheUser"_s); }

TEST_F(HostWithWindows, DISABLED_LetsRunsAskTheUser) {
  EXPECT_EQ(FindDialogs(), nullptr);
  InitForms();
  const auto dialogs = FindDialogs();
  ASSERT_NE(dialogs, nullptr);
  bool isServed = false;
  TMainThread::Queue([&] { isServed = true; });
  ASSERT_TRUE(QTest::qWaitFor([&] { return isServed; }));  // or the question would wait for ever
  WhenDialogOpens([](QDialog& dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });
  EXPECT_EQ(AskFromRun([&] { return dialogs->ShowMessage({.Buttons = TDialogButtons::YesNo}, {}); }), Yes);
  EXPECT_THROW(InitForms(), EIoCException);
}

class DesktopDialogs : public HostWithWindows {
 protected:
  static void SetUpTestSuite() { ServeMainThread(); }

  TDesktopDialogs Dialogs;
};

TEST_F(DesktopDialogs, AnswerWithTheButtonThatWasPressed) {
  const TMessageBox question{
      .Text = u"<b>Go on?</b>"_s, .Buttons = TDialogButtons::YesNoCancel, .Default = 1};
  const struct {
    Qt::Key Key;
    TDialogButton Answer;
  } cases[] = {{Qt::Key_Return, No}, {Qt::Key_Escape, Cancel}};
  for (const auto& [key, answer] : cases) {
    WhenDialogOpens([&](QDialog& dialog) { QTest::keyClick(&dialog, key); });
    EXPECT_EQ(AskFromRun([&] { return Dialogs.ShowMessage(question, {}); }), answer);
  }
  WhenDialogOpens([](QDialog& dialog) { dialog.close(); });
  EXPECT_EQ(Dialogs.ShowMessage({.Text = u"Done."_s}, {}), OK);
}

TEST_F(DesktopDialogs, CloseWhenTheirActionIsTerminated) {
  std::stop_source stop;
  bool wentOn = false;
  WhenDialogOpens([&](QDialog&) {
    TMainThread::Queue([&] {  // what other actions do meanwhile
      wentOn = true;
      stop.request_stop();
    });
  });
  EXPECT_EQ(AskFromRun([&] { return Dialogs.ShowMessage({.Text = u"Wait"_s}, stop.get_token()); }), None);
  EXPECT_TRUE(wentOn);
  QTest::qWait(0);
  EXPECT_EQ(QApplication::activeModalWidget(), nullptr);
}

TEST_F(DesktopDialogs, AskForTexts) {
  WhenDialogOpens([](QDialog& dialog) {
    QTest::keyClicks(dialog.findChild<QLineEdit*>(), u"new"_s);
    QTest::keyClick(&dialog, Qt::Key_Return);
  });
  EXPECT_EQ(Dialogs.AskText(u"Title"_s, u"Name:"_s, u"old"_s, {}), u"new"_s);
}

TEST_F(DesktopDialogs, ShowTheFilesOfTheirFilter) {
  QTemporaryDir folder;
  for (const QString& name : {u"README"_s, u"a.TXT"_s}) ReplaceFile(folder.filePath(name), {});
  TFileDialog request{.Filter = u"Text (*.txt)|*.txt|All Files (*.*)|*.*"_s, .Folder = folder.path()};
  QStringList filters;
  WhenDialogOpens([&](QDialog& dialog) {
    auto& files = dynamic_cast<QFileDialog&>(dialog);
    filters = files.nameFilters();
    files.selectNameFilter(filters.back());
    QTest::keyClicks(files.findChild<QLineEdit*>(), u"report"_s);
    QTest::keyClick(files.findChild<QLineEdit*>(), Qt::Key_Return);
  });
  const auto chosen = Dialogs.ChooseFiles(request, {});
  ASSERT_TRUE(chosen);
  EXPECT_EQ(chosen->Names.front(), folder.filePath(u"report"_s));
  EXPECT_EQ(chosen->FilterIndex, 1u);
  EXPECT_EQ(filters, QStringList({u"Text (*.txt)"_s, u"All Files (*)"_s}));

  WhenDialogOpens([](QDialog& dialog) { dialog.accept(); });
  EXPECT_EQ(Dialogs.ChooseFolder(u"Select Directory"_s, folder.path(), {}), folder.path());
}

}  // namespace
}  // namespace Tarvo
