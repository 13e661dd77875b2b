// Several processes with the same option files.
#include <chrono>
#include <csignal>
#include <thread>

#include <QDir>
#include <sys/wait.h>
#include <unistd.h>

#include "OptionFiles.h"

namespace Tarvo {
namespace {

class SharedOptions : public TOptionsTest {
 protected:
  template <class F>
  static void InAnotherProcess(F work) {
    const pid_t process = fork();
    if (process == 0) {
      work();
      _exit(0);
    }
    int status = 0;
    waitpid(process, &status, 0);
    EXPECT_EQ(status, 0);
  }
};

TEST_F(SharedOptions, KeepTheChangesOfAllProcesses) {
  for (const bool exists : {false, true}) {
    Restart();
    QFile::remove(GetProductUserIniFileName());
    if (exists)
      SetUserFile(u"[Scripting]\r\nOptionExplicit=0\r\n[Variables]\r\nEnableVariableLookup=1\r\n"_s);
    Options();
    InAnotherProcess([] {
      ScriptOptions()->SetOptionExplicit(true);
      Options().SaveOptions();
    });
    VariableOptions()->SetEnableVariableLookup(false);
    for (int i = 0; i < 2; ++i) {
      Options().SaveOptions();
      EXPECT_TRUE(GetUserFile().contains(u"OptionExplicit=1\r\n")) << exists << i;
      EXPECT_TRUE(GetUserFile().contains(u"EnableVariableLookup=0\r\n")) << exists << i;
    }
  }
}

TEST_F(SharedOptions, AreWholeWhenAProcessIsKilled) {
  constexpr int length = 200000;
  ScriptOptions()->SetPythonLibraryDir(QString(length, u'a'));
  Options().SaveOptions();
  QString last;
  int changes = 0;
  for (int i = 0; i < 40; ++i) {
    const pid_t process = fork();
    if (process == 0) {
      for (int n = i;; ++n) {
        ScriptOptions()->SetPythonLibraryDir(QString(length, QChar(u'a' + n % 26)));
        Options().SaveOptions();
      }
    }
    std::this_thread::sleep_for(std::chrono::microseconds(3000 + 977 * i));
    kill(process, SIGKILL);
    waitpid(process, nullptr, 0);

    Restart();
    const QString folder = ScriptOptions()->GetPythonLibraryDir();
    ASSERT_EQ(folder, QString(length, folder[0]));
    ASSERT_TRUE(GetUserFile().endsWith(u"\r\n\r\n"));
    ASSERT_EQ(GetUserFile().count(u'['), 5);  // four groups, one of which has a list
    changes += folder != last;
    last = folder;
  }
  EXPECT_GT(changes, 1);
}

}  // namespace
}  // namespace Tarvo
