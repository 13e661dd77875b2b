// Version resources. VersionResource.dll was made from the script of WritesAScript, with llvm-rc and
// lld-link.
#include <QFile>
#include <QTemporaryDir>

#include "Actions/Interfaces.h"
#include "ProjectObjects/VersionInfo.h"
#include "Support.h"
#include "Utils/Streams.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;

class TMessages : public IKQActionInternal {
 public:
  QString SafeExpandExpression(const QString& value, bool) const override { return value; }
  bool TryExpandExpression(const QString&, const QString&, QString&, bool) override { return false; }
  void SendMessage(const QString& text, TStatusTag tag) override {
    Texts.push_back(EnumName(tag) + u' ' + text);
  }
  bool IsStopSignalled() const override { return false; }
  TVariant GetVariableValue(const QString&) const override { return {}; }

  TStringList Texts;
};

bool Expand(const QString&, const QString& value, QString& result, bool) {
  result = value;
  return value != u"%wrong%";
}

TEST(VersionInfo, ReadsWhatAProgramSays) {
  const QString file = SourceFolder() + u"/Tests/Utils/VersionResource.dll"_s;
  TMessages messages;
  const TVersionRec version = TVersionInfo::GetVersion(file, &messages);
  EXPECT_TRUE(version.Loaded);
  EXPECT_EQ(version.FileName, u"VersionResource.dll"_s);
  EXPECT_EQ(version.FileVersion, u"1.2.3.4"_s);
  EXPECT_EQ(version.BuildVersion, 4);
  EXPECT_EQ(version.Signature, u"FEEF04BD"_s);
  EXPECT_EQ(version.CompanyName, u"Möller & Söhne"_s);
  EXPECT_EQ(version.FileDescription, u"The \"best\" tool"_s);
  EXPECT_EQ(version.LegalTrademarks, u"None"_s);
  EXPECT_EQ(TVersionInfo::GetCustomValue(file, u"specialBuildDetails"_s), u"for tests"_s);
  EXPECT_TRUE(messages.Texts.empty());

  for (const QString& other : {QString(), u"/no/such/file"_s}) {  // this program is none of Windows
    EXPECT_FALSE(TVersionInfo::GetVersion(other, &messages, TStatusTag::Warning).Loaded);
    EXPECT_EQ(TVersionInfo::GetCustomValue(other, u"CompanyName"_s), QString());
  }
  EXPECT_THAT(messages.Texts, testing::Contains(u"Warning Version Information block not in file"_s).Times(2));
}

TEST(VersionInfo, SurvivesDamagedFiles) {
  const QByteArray whole = ReadFile(SourceFolder() + u"/Tests/Utils/VersionResource.dll"_s);
  const QTemporaryDir folder;
  const auto read = [&](const QByteArray& bytes) {
    QFile file(folder.filePath(u"damaged.dll"_s));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(bytes);
    file.close();
    TVersionInfo::GetVersion(file.fileName());
  };
  for (qsizetype i = 0; i < whole.size(); i += 13) {
    read(whole.left(i));
    read(QByteArray(whole).replace(i, 2, "\xFF\xFF"));
  }
}

TEST(VersionInfo, WritesAScript) {
  TVersionInfoContainer info(Expand);
  info.MajorVersion = 1;
  info.MinorVersion = 2;
  info.ReleaseVersion = 3;
  info.BuildVersion = 4;
  info.IsDebug = info.IsSpecial = true;
  info.FileType = TVersionFileType::Library;
  info.VersionInfoKeys = {u"CompanyName=Möller & Söhne"_s,  u"FileDescription=The \"best\" tool"_s,
                          u"LegalTrademarks=None"_s,        u"SpecialBuildDetails=for tests"_s,
                          u"Comments=from $(modulename)"_s, u"InternalName= "_s};
  TStringList lines;
  EXPECT_TRUE(TVersionInfo::GenerateVersionInfoRC(info, lines, u"sample"_s, true));
  EXPECT_THAT(
      lines, ElementsAre(u"1 VERSIONINFO"_s, u"FILEVERSION 1,2,3,4"_s, u"PRODUCTVERSION 1,2,3,4"_s,
                         u"FILEFLAGSMASK 0x3FL"_s, u"FILEFLAGS 0x21L"_s, u"FILEOS 0x40004L"_s,
                         u"FILETYPE 0x2L"_s, u"FILESUBTYPE 0x00L"_s, u"BEGIN"_s,
                         u"    BLOCK \"StringFileInfo\""_s, u"    BEGIN"_s, u"         BLOCK \"040904E4\""_s,
                         u"         BEGIN"_s, u"              VALUE \"CompanyName\", \"Möller & Söhne\\0\""_s,
                         u"              VALUE \"FileDescription\", \"The \"\"best\"\" tool\\0\""_s,
                         u"              VALUE \"LegalTrademarks\", \"None\\0\""_s,
                         u"              VALUE \"SpecialBuildDetails\", \"for tests\\0\""_s,
                         u"              VALUE \"Comments\", \"from sample\\0\""_s,
                         u"              VALUE \"FileVersion\", \"1.2.3.4\\0\""_s,
                         u"              VALUE \"ProductVersion\", \"\\0\""_s, u"         END"_s,
                         u"    END"_s, u"    BLOCK \"VarFileInfo\""_s, u"    BEGIN"_s,
                         u"         VALUE \"Translation\", 0x0409, 1252"_s, u"    END"_s, u"END"_s));
}

TEST(VersionInfo, TakesTheFileVersionFromTheProduct) {
  TVersionInfoContainer info(Expand);
  info.LinkFileAndProductVersion = false;
  info.AutoUpdateProductVersionString = true;
  info.ProductVersion = u"2.05.0.7"_s;
  info.VersionInfoKeys = {u"SpecialBuildDetails=secret"_s};
  TStringList lines;
  EXPECT_TRUE(TVersionInfo::GenerateVersionInfoRC(info, lines, {}, false));
  EXPECT_EQ(lines[0], u"FILEVERSION 2,5,0,7"_s);
  EXPECT_EQ(lines.IndexOf(u"              VALUE \"FileVersion\", \"2.5.0.7\\0\""), 12);
  EXPECT_EQ(lines.IndexOf(u"              VALUE \"ProductVersion\", \"2.05.0.7\\0\""), 13);

  lines.clear();
  EXPECT_FALSE(TVersionInfo::GenerateVersionInfoRC(
      info, lines, {}, true, [](QString&, QString&, bool& isCancelled) { isCancelled = true; }));
  EXPECT_FALSE(TVersionInfo::GenerateVersionInfoRC(TVersionInfoContainer(), lines, {}, true));
  EXPECT_THAT(lines, ElementsAre(u"1 VERSIONINFO"_s, u"1 VERSIONINFO"_s));
  info.VersionInfoKeys = {u"Comments=%wrong%"_s};
  EXPECT_FALSE(TVersionInfo::GenerateVersionInfoRC(info, lines, {}, false));
}

}  // namespace
}  // namespace Tarvo
