// A host that is killed at any moment leaves a log archive that opens and takes the next run.
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>

#include "Logging/Archive.h"
#include "Support.h"
#include "Utils/Files/Files.h"

namespace Tarvo {
namespace {

TEST(KilledHost, LeavesItsLog) {
  const QTemporaryDir folder;
  const QString project = folder.filePath(u"P.orp5"_s), log = folder.filePath(u"P.log5"_s);
  TFileWriter::SaveToFile(
      project,
      u"project\r\nbegin\r\n  target\r\n  begin\r\n    name = Default\r\n    rootaction\r\n"
      "    begin\r\n      action.delay\r\n      begin\r\n        delay = 60000\r\n      end\r\n"
      "    end\r\n  end\r\nend\r\n"_s,
      false, TTextEncoding::Utf8);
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

}  // namespace
}  // namespace Tarvo
