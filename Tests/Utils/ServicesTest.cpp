// The services container, the hooks of the host, exit codes and stopwatches.
#include <thread>

#include <QDir>
#include <QFile>

#include "Init/Init.h"
#include "Platform/Locations.h"
#include "Support.h"
#include "Utils/Bitmap.h"
#include "Utils/Constants.h"
#include "Utils/ForHosts/Debug.h"
#include "Utils/ForHosts/ReturnCodes.h"
#include "Utils/Host.h"
#include "Utils/Objects/IoC.h"

namespace Tarvo {
namespace {

class IFoo {
 public:
  virtual ~IFoo() = default;
};
class TFoo : public IFoo {};

class IOuter {
 public:
  virtual ~IOuter() = default;
  std::shared_ptr<IFoo> Foo;
};
class TOuter : public IOuter {
 public:
  TOuter() { Foo = TCoreIoC::Resolve<IFoo>(u"single"_s); }
};

namespace Elsewhere {
class IFoo {};
}  // namespace Elsewhere

TEST(IoC, KeepsOneRegistrationForEachName) {
  TCoreIoCRegister::RegisterType<IFoo, TFoo>();
  EXPECT_EQ(MessageOf([] { TCoreIoCRegister::RegisterType<IFoo, TFoo>(); }),
            u"An implementation for type IFoo with name  is already registered with IoC"_s);
  TCoreIoCRegister::RegisterType<IFoo, TFoo>(u"Main"_s);
  EXPECT_EQ(MessageOf([] { TCoreIoCRegister::RegisterType<IFoo, TFoo>(u"MAIN"_s); }),
            u"An implementation for type IFoo with name MAIN is already registered with IoC"_s);
  EXPECT_NE(TCoreIoC::Resolve<IFoo>(), TCoreIoC::Resolve<IFoo>());
  EXPECT_EQ(MessageOf([] { TCoreIoC::Resolve<IFoo>(u"other"_s); }),
            u"No implementation registered for type IFoo"_s);
  EXPECT_EQ(MessageOf([] { TCoreIoC::Resolve<Elsewhere::IFoo>(); }),
            u"The Implementation registered for type IFoo does not actually implement IFoo"_s);
  TCoreIoCRegister::RegisterActivator<IFoo>([] { return nullptr; }, false, u"empty"_s);
  EXPECT_EQ(MessageOf([] { TCoreIoC::Resolve<IFoo>(u"empty"_s); }),
            u"The Activator Delegate registered for type IFoo did not instantiate an instance"_s);
}

TEST(IoC, MakesASingletonOnceForAllThreads) {
  TCoreIoCRegister::RegisterSingleton<IFoo, TFoo>(u"single"_s);
  TCoreIoCRegister::RegisterSingleton<IOuter, TOuter>();
  std::vector<std::shared_ptr<IOuter>> found(8);
  {
    std::vector<std::jthread> threads;
    for (auto& outer : found) threads.emplace_back([&outer] { outer = TCoreIoC::Resolve<IOuter>(); });
  }
  EXPECT_THAT(found, testing::Each(found[0]));
  EXPECT_EQ(found[0]->Foo, TCoreIoC::Resolve<IFoo>(u"single"_s));
  TCoreIoC::ReleaseSingleton<IOuter>();
  EXPECT_NE(TCoreIoC::Resolve<IOuter>(), found[0]);
}

QString Reported;

TEST(Host, HooksReportAndTrace) {
  EXPECT_EQ(MessageOf([] { ReportGlobalError(u"x"_s); }), u"Unable to report global error : x"_s);
  const TErrorReportingProcedure report = [](const QString& text) { Reported = text; };
  AssignGlobalErrorReportingProcedure(report);
  RemoveGlobalErrorReportingProcedure([](const QString&) {});
  ReportGlobalError(u"y"_s);
  EXPECT_EQ(Reported, u"y"_s);
  RemoveGlobalErrorReportingProcedure(report);
  EXPECT_THROW(ReportGlobalError(u"z"_s), EException);
  EXPECT_EQ(GetStackTrace(), QString());
}

TEST(Host, PutsTheNewestReportFirst) {
  const QString path = Platform::TemporaryFolder() + u"/orvane BugReport.txt"_s;
  const auto read = [&] {
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray bytes = file.readAll();
    EXPECT_TRUE(bytes.startsWith("\xFF\xFE"));
    return QString::fromUtf16(reinterpret_cast<const char16_t*>(bytes.data()) + 1, bytes.size() / 2 - 1);
  };
  WriteBugReportFile(u"first ä"_s);
  WriteBugReportFile(u"second"_s);
  EXPECT_EQ(read(), u"second\r\nfirst ä\r\n"_s);
  WriteBugReportFile(QString(0x80000, u'x'));
  WriteBugReportFile(u"last"_s);
  EXPECT_TRUE(read().startsWith(u"last\r\nxxx"));
  EXPECT_TRUE(read().endsWith(u"x\r\n(Excess information trimmed.)\r\n"));

  // A report that cannot be read keeps its content under another name.
  QFile::remove(path);
  QDir().mkpath(path);
  WriteBugReportFile(u"fresh"_s);
  EXPECT_EQ(read(), u"fresh\r\n"_s);
  EXPECT_TRUE(QFile::exists(path + u".1"_s));
}

TEST(Host, FindsItsFolders) {
  EXPECT_TRUE(QDir(GetDefaultProjectDir()).exists());
  EXPECT_TRUE(GetDefaultProjectDir().endsWith(u"/Orvane Projects/"));
  EXPECT_FALSE(IsKelquinINIWritable());
  EnsureProductIniFile();
  EXPECT_TRUE(IsKelquinINIWritable());
  EXPECT_THAT(NewGUIDString().toStdString(),
              testing::MatchesRegex("\\{[0-9A-F]{8}-([0-9A-F]{4}-){3}[0-9A-F]{12}\\}"));
  InitCore();  // once more changes nothing
}

TEST(ReturnCodes, HaveTexts) {
  EXPECT_EQ(ReturnCodeToText(1), u"BUILDFAILED"_s);
  EXPECT_EQ(ReturnCodeToText(9999), u"TERMINATED"_s);
  EXPECT_EQ(ReturnCodeToText(26), u"Unknown Error Code"_s);
}

TEST(Debug, StopwatchesAddUpUnlessSwitchedOff) {
  TAccumilativeStopWatch watch(1);
  for (int i = 0; i < 2; ++i) {
    watch.Start();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    watch.Stop();
  }
  EXPECT_EQ(watch.GetSectionsCounted(), 2);
  EXPECT_GE(watch.GetAccumilativeElapsedMilliseconds(), 4u);
  watch.Reset();
  EXPECT_EQ(watch.GetAccumilativeElapsedMilliseconds(), 0u);
  EXPECT_EQ(&TRDebug().GetAccumilativeTimer(u"a"_s), &TRDebug().GetAccumilativeTimer(u"b"_s));
}

TEST(Bitmap, GoesThroughText) {
  const QByteArray bitmap("BM\x01\xFF\x00", 5);
  QByteArray read;
  TBitmapUtils::SetBitmapFromString(TBitmapUtils::GetBitmapAsString(bitmap) + u" 00"_s, read);
  EXPECT_EQ(read, bitmap);
  EXPECT_THROW(TBitmapUtils::SetBitmapFromString(u"0011"_s, read), EException);
}

}  // namespace
}  // namespace Tarvo
