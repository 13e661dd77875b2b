// Whole projects: NAME.orp5 with NAME.log, what the example host prints of its run. Adding a scenario is
// adding two files. What changes from run to run is left out of the comparison. The projects in Examples have
// their logs here too.
#include <QDir>
#include <QFile>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>

#include "Support.h"
#include "Utils/Streams.h"
#include "Utils/StringList.h"

namespace Tarvo {
namespace {

QDir RunsFolder() { return QDir(SourceFolder() + u"/Tests/Runs"_s); }

QString WithoutWhatChanges(QString text, const QString& folder) {
  static const QRegularExpression identifier(u"\\{[0-9A-F]{8}(-[0-9A-F]{4}){3}-[0-9A-F]{12}\\}"_s);
  static const QRegularExpression time(u"\\d{4}-\\d\\d-\\d\\d( \\d\\d:\\d\\d:\\d\\d)?"_s);
  return text.replace(folder, u"FOLDER"_s).replace(identifier, u"ID"_s).replace(time, u"TIME"_s);
}

class Runs : public testing::TestWithParam<std::string> {};

TEST_P(Runs, GiveTheirLog) {
  const QString name = QString::fromStdString(GetParam());
  QTemporaryDir folder(QDir::tempPath() + u"/50% off, My%20Files%20"_s);  // no part of it is a reference
  const QString project = folder.filePath(name + u".orp5"_s);
  const QString file = name + u".orp5"_s;
  ASSERT_TRUE(QFile::copy(RunsFolder().filePath(file), project) ||
              QFile::copy(SourceFolder() + u"/Examples/"_s + file, project));
  QFile::copy(RunsFolder().filePath(name + u".orpbrk"_s), folder.filePath(name + u".orpbrk"_s));  // if any
  const QDir sources(SourceFolder() + u"/Examples/"_s + name);  // which some examples have
  for (const QString& source : sources.entryList(QDir::Files)) {
    QDir().mkpath(folder.filePath(name));
    ASSERT_TRUE(QFile::copy(sources.filePath(source), folder.filePath(name + u'/' + source)));
  }

  QProcess host;
  host.setProcessChannelMode(QProcess::MergedChannels);
  host.start(QCoreApplication::applicationDirPath() + u"/RunProject"_s, {project});
  ASSERT_TRUE(host.waitForFinished(60000));
  const QString output = WithoutWhatChanges(QString::fromUtf8(host.readAll()), folder.path()) +
                         u"exit code "_s + QString::number(host.exitCode());
  const QString expected = QString::fromUtf8(ReadFile(RunsFolder().filePath(name + u".log"_s)));
  EXPECT_EQ(TStringList::FromText(output), TStringList::FromText(expected));
}

std::vector<std::string> AllRuns() {
  std::vector<std::string> names;
  // Before the tests begin there is no application that knows its folder.
  const QDir folder(QFileInfo(QFile::symLinkTarget(u"/proc/self/exe"_s)).path() + u"/../../../Tests/Runs"_s);
  for (const QString& file : folder.entryList({u"*.log"_s}, QDir::Files, QDir::Name))
    names.push_back(file.chopped(4).toStdString());
  return names;
}

std::string NameOf(const testing::TestParamInfo<std::string>& run) {
  return QString::fromStdString(run.param).remove(u'-').toStdString();
}

INSTANTIATE_TEST_SUITE_P(All, Runs, testing::ValuesIn(AllRuns()), NameOf);

}  // namespace
}  // namespace Tarvo
