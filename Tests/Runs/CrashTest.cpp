// What a host leaves behind that is killed, or asked to end, in the middle of a run.
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>

#include "Logging/Archive.h"
#include "Support.h"
#include "Utils/Files/Files.h"

namespace Tarvo {
namespace {

void WriteProject(const QString& fileName, const QString& action) {
  TFileWriter::SaveToFile(fileName,
                          u"project\r\nbegin\r\n  target\r\n  begin\r\n    name = Default\r\n"
                          "    rootaction\r\n    begin\r\n"_s +
                              action + u"\r\n    end\r\n  end\r\nend\r\n"_s,
                          false, TTextEncoding::Utf8);
}

TEST(KilledHost, LeavesItsLog) {
  const QTemporaryDir folder;
  const QString project = folder.filePath(u"P.orp5"_s), log = folder.filePath(u"P.log5"_s);
  WriteProject(project, u"action.delay\r\nbegin\r\ndelay = 60000\r\nend"_s);
  int runs = 0;
  const auto runAndKill = [&](int milliseconds) {
    QProcess host;
    host.start(QCoreApplication::applicationDirPath() + u"/RunProject"_s, {project});
    ASSERT_TRUE(host.waitForStarted());
    QThread::msleep(ulong(milliseconds));
    host.kill();
    ASSERT_TRUE(host.waitForFinished());
    TKQLogArchive archive;
    ASSERT_TRUE(archive.Open(log, false));
    EXPECT_GE(archive.GetLogCount(), runs);  // what was there stays
    runs = archive.GetLogCount();
  };
  for (int milliseconds = 10; milliseconds < 300; milliseconds += 40) runAndKill(milliseconds);
  const int before = runs;
  runAndKill(4000);  // long enough for what it has written to be safe
  EXPECT_GT(runs, before);
  EXPECT_FALSE(QFile::exists(folder.filePath(u"P.1.log5"_s)));
}

TEST(InterruptedHost, EndsWhatDoesNotEndByItself) {
  const QTemporaryDir folder;
  WriteProject(folder.filePath(u"P.orp5"_s),
               u"action.group\r\nbegin\r\naction.script\r\nbegin\r\n"
               "name = BeforeAction\r\nscript = \"while (true) {}\"\r\n"
               "end\r\nend"_s);
  QProcess host;
  host.start(QCoreApplication::applicationDirPath() + u"/RunProject"_s, {folder.filePath(u"P.orp5"_s)});
  ASSERT_TRUE(host.waitForReadyRead());  // the action has begun
  host.terminate();
  EXPECT_TRUE(host.waitForFinished()) << host.readAll().toStdString();
  EXPECT_EQ(host.exitCode(), 8);
}

}  // namespace
}  // namespace Tarvo
