#include <QDir>
#include <QTemporaryDir>

#include "Options/CLR.h"
#include "Scripting/DotNet/FrameWorks.h"
#include "Support.h"
#include "Utils/Files/Files.h"
#include "Utils/ForHosts/MiniReg.h"

namespace Tarvo {
namespace {

using enum TKQDotNetToolType;
using enum TKQDotNetArchitectureVer;

const QString InstallRoot = u"Software\\Microsoft\\.NETFramework\\InstallRoot"_s;

class FrameWorks : public testing::Test {
 protected:
  void SetUp() override {
    for (const QString& file :
         {u"two/Tool.EXE"_s, u"two/only2.exe"_s, u"four/mcs.exe"_s, u"sdk/bin/sn.exe"_s})
      Write(file, {});
    RegSetString(TRegistryRoot::LocalMachine, InstallRoot, FFolder.path());
  }
  void TearDown() override { RegDelValue(TRegistryRoot::LocalMachine, InstallRoot); }

  QString Write(const QString& name, const QString& text) {
    const QString path = FFolder.filePath(name);
    QDir().mkpath(path.section(u'/', 0, -2));
    TFileWriter::SaveToFile(path, text, false, TTextEncoding::Utf8);
    return path;
  }
  TDotNetFrameWorkInfoService Load(const QString& frameworks) {
    return TDotNetFrameWorkInfoService(Write(u"c.xml"_s, u"<C>"_s + frameworks + u"</C>"_s));
  }

  QTemporaryDir FFolder;
};

TEST_F(FrameWorks, FindToolsAlsoInTheirBackup) {
  RegSetString(TRegistryRoot::LocalMachine, u"Software\\Sdk\\Folder"_s, FFolder.filePath(u"sdk"_s));
  const auto service = Load(
      u"<Framework version='v2.0' integer='20'><Directory>two</Directory>"
      "<BackupFramework>v4.0</BackupFramework></Framework>"
      "<Framework version='v3.0' integer='30'><Directory>missing</Directory></Framework>"
      "<Group><Framework version='v4.0' "
      "integer='40'><Directory>four</Directory><CLRVersion>v4.0.1</CLRVersion>"
      "<BackupFramework>V2.0</BackupFramework>"
      "<SDKInstallPath><Key>Software\\None</Key><Value>Folder</Value></SDKInstallPath>"
      "<SDKInstallPath><Key>Software\\Sdk</Key><Value>Folder</Value></SDKInstallPath></Framework></Group>"_s);
  ASSERT_EQ(service.GetInstalledFrameWorkCount(), 2);
  EXPECT_EQ(service.GetFrameWorkByVersion(u"v3.0"_s), nullptr);
  const auto two = service.GetFrameWork(0);
  const auto four = service.GetFrameWorkByVersion(u"V4.0"_s);
  EXPECT_EQ(service.GetHighestFramework(), four);
  EXPECT_EQ(two->GetCLRVersion(), u"two"_s);
  EXPECT_EQ(four->GetCLRVersion(), u"v4.0.1"_s);

  const QString root = FFolder.path();
  EXPECT_EQ(four->GetToolPath(u"only2.exe"_s, ttFramework, ta32), root + u"/two/only2.exe"_s);
  EXPECT_EQ(two->GetToolPath(u"tool.exe"_s, ttFramework, ta64), root + u"/two/Tool.EXE"_s);
  EXPECT_EQ(two->GetToolPath(u"csc.exe"_s, ttFramework, ta32), root + u"/four/mcs.exe"_s);
  EXPECT_EQ(four->GetToolPath(u"none.exe"_s, ttFramework, ta32), root + u"/two/none.exe"_s);
  EXPECT_EQ(four->GetToolPath(u"SN.exe"_s, ttSDK, ta32), root + u"/sdk/bin/sn.exe"_s);
  EXPECT_EQ(four->GetToolPath(u"sn.exe"_s, ttSDK, ta64), root + u"/sdk/bin/sn.exe"_s);
  EXPECT_EQ(two->GetToolPath(u"sn.exe"_s, ttSDK, ta32), root + u"/two/sn.exe"_s);
  EXPECT_EQ(four->GetToolPath(u"sn.exe"_s, ttBoth, ta32), QString());
}

TEST_F(FrameWorks, SayWhatIsWrongWithTheirConfiguration) {
  const QString missing = FFolder.filePath(u"none.xml"_s);
  EXPECT_EQ(MessageOf([&] { TDotNetFrameWorkInfoService service(missing); }),
            u".NET Configuration File "_s + missing + u" not found. You may need to reinstall Orvane"_s);
  EXPECT_THAT(MessageOf([&] { Load(u"<"_s); }).toStdString(),
              testing::AllOf(testing::StartsWith("Error loading .NET configuration file "),
                             testing::EndsWith("\r\nYou may need to reinstall Orvane")));
  EXPECT_EQ(MessageOf([&] { Load(u"<Framework integer='x'><Directory>two</Directory></Framework>"_s); }),
            u"'x' is not a valid integer value"_s);
}

TEST(DotNetFrameWorks, AreThoseThatTheOptionsMean) {
  const auto frameWork =
      DotNetFrameWorkInfoService().GetFrameWorkByVersion(CLROptions()->GetHostedFrameworkVersion());
  if (!QDir(u"/usr/lib/mono/4.5"_s).exists()) GTEST_SKIP() << "needs Mono";
  ASSERT_NE(frameWork, nullptr);
  EXPECT_EQ(frameWork->GetSDKLocation(), u"/usr/lib/mono/4.5"_s);
}

TEST(DotNetFrameWorks, HaveVersionsThatCompare) {
  for (const auto& [version, number] : {std::pair(u"v4.0"_s, 40),
                                        {u"v3.5.1"_s, 35},
                                        {u"12.0"_s, 20},
                                        {u"7"_s, 7},
                                        {u"abc"_s, 0},
                                        {u"None"_s, 0},
                                        {QString(), 0}})
    EXPECT_EQ(VersionToBigInt(version), number) << version.toStdString();
}

}  // namespace
}  // namespace Tarvo
