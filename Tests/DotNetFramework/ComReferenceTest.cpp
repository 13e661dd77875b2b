#include <QFile>

#include "Tools.h"
#include "Utils/ForHosts/MiniReg.h"
#include "Utils/Streams.h"

namespace Tarvo {
namespace {

using testing::Contains;

class ComReference : public TDotNetTest {
 protected:
  void SetUp() override {
    for (const auto& [key, text] : {std::pair(u"Word.Document\\Clsid\\"_s, u"{C}"_s),
                                    {u"CLSID\\{C}\\TypeLib\\"_s, u"{T}"_s},
                                    {u"TypeLib\\{T}\\1.0\\"_s, u"a"_s},
                                    {u"TypeLib\\{T}\\1.2\\"_s, u"b"_s},
                                    {u"TypeLib\\{T}\\1.a\\"_s, u"c"_s},
                                    {u"TypeLib\\{T}\\x\\"_s, u"d"_s},
                                    {u"Old.App\\Clsid\\"_s, u"{D}"_s}})
      ASSERT_TRUE(RegSetString(TRegistryRoot::ClassesRoot, key, text));
  }
  std::vector<QString> Fix(const QString& file, const QString& progID = u"Word.Document"_s) const {
    return RunActions(
        {}, ActionText(u"action.dotnet.comreference.fix"_s,
                       {Quoted(u"projectfile"_s, File(file)), u"referencename = \"My \\\"Word\\\"\""_s,
                        Quoted(u"progid"_s, progID)}));
  }
};

// Only the three values change, whatever else people and programs have written there.
TEST_F(ComReference, PointsAtTheHighestVersion) {
  const struct {
    QString File;
    QByteArray Before, After;
  } cases[] = {
      {u"old.csproj"_s,
       "<?xml version='1.0' encoding='windows-1252'?>\r\n<!-- <Reference Name='x'> "
       "-->\n<VisualStudioProject><CSHARP a = "
       "'>'><Build><References>\n"
       "<Reference Name='My \"Word\"' WrapperTool='primary' Guid='{1}'/>\n"
       "  <Reference  Name = 'My &quot;Word&quot;'\r\n Guid= '{1}' WrapperTool='tlbimp' VersionMajor=\"9\" "
       "/>\xe9\n"
       "</References></Build></CSHARP></VisualStudioProject>",
       "<?xml version='1.0' encoding='windows-1252'?>\r\n<!-- <Reference Name='x'> "
       "-->\n<VisualStudioProject><CSHARP a = "
       "'>'><Build><References>\n"
       "<Reference Name='My \"Word\"' WrapperTool='primary' Guid='{1}'/>\n"
       "  <Reference  Name = 'My &quot;Word&quot;'\r\n Guid= \"{T}\" WrapperTool='tlbimp' VersionMajor=\"1\" "
       "VersionMinor=\"10\" />\xe9\n"
       "</References></Build></CSHARP></VisualStudioProject>"},
      {u"new.VBPROJ"_s,
       "\xef\xbb\xbf<Project "
       "xmlns='http://schemas.microsoft.com/developer/msbuild/2003'>\n<ItemGroup/><ItemGroup>"
       "<COMReference Include='My \"Word\"'><Guid><!-- <Guid>0</Guid> "
       "-->{1}</Guid><VersionMajor/>\n<VersionMinor>\n</VersionMinor>"
       "<Lcid>0</Lcid></COMReference></ItemGroup></Project>\n",
       "\xef\xbb\xbf<Project "
       "xmlns='http://schemas.microsoft.com/developer/msbuild/2003'>\n<ItemGroup/><ItemGroup>"
       "<COMReference Include='My "
       "\"Word\"'><Guid>{T}</Guid><VersionMajor>1</VersionMajor>\n<VersionMinor>10</VersionMinor>"
       "<Lcid>0</Lcid></COMReference></ItemGroup></Project>\n"}};
  for (const auto& [file, before, after] : cases) {
    Write(file, before);
    EXPECT_THAT(Fix(file), Contains(u"  Success: Project Reference for My \"Word\" Updated OK."_s));
    EXPECT_EQ(QString::fromLatin1(ReadFile(File(file))), QString::fromLatin1(after));
  }
}

TEST_F(ComReference, LeavesAProjectAloneThatItCannotMend) {
  const QByteArray project =
      "<Project><ItemGroup><COMReference Include='My \"Word\"'><Guid/></COMReference></ItemGroup></Project>";
  const struct {
    QString File, ProgID;
    QByteArray Content;
    QString Error;
  } cases[] = {
      {u"a.vbp"_s, u"Word.Document"_s, project, u"Project type is not supported by this action!"_s},
      {u"a.csproj"_s, u"None"_s, project, u"Unable to find ProgID : None in Registry."_s},
      {u"a.csproj"_s, u"Old.App"_s, project, u"Unable to find TypeLib Entry for : Old.App in Registry."_s},
      {u"a.csproj"_s, u"Word.Document"_s, project, u"Unable to locate VersionMajor key in reference!"_s},
      {u"a.csproj"_s, u"Word.Document"_s, "<Project/>", u"Unable to locate reference in project file!"_s},
      {u"a.csproj"_s, u"Word.Document"_s, "<Project", u"Error Loading project file"_s}};
  for (const auto& [file, progID, content, error] : cases) {
    Write(file, content);
    EXPECT_THAT(Fix(file, progID), Contains(u"  Error: "_s + error));
    EXPECT_EQ(ReadFile(File(file)), content);
  }
}

}  // namespace
}  // namespace Tarvo
