#include <QDir>

#include "DotNetFramework/Tools.h"
#include "PlugIns/DotNetFramework/SandCastle.h"

namespace Tarvo {
namespace {

using testing::Contains;
using testing::ElementsAre;

class SandCastle : public TDotNetTest {
 protected:
  void SetUp() override {
    const auto options = FindOptions<TKQSandCastleOptions>();
    options->SetMRefBuilderPath(File(u"4.5/MRefBuilder.exe"_s));
    options->SetBuildAssemblerPath(File(u"4.5/BuildAssembler.exe"_s));
    options->SetXslTransformPath(File(u"4.5/XslTransform.exe"_s));
    for (const QString& tool : {u"MRefBuilder.exe"_s, u"BuildAssembler.exe"_s, u"XslTransform.exe"_s})
      StandIn(tool);
  }
};

TEST_F(SandCastle, ReadsAssemblies) {
  Write(u"out/r.org"_s, {});
  const QStringList output = {Quoted(u"outputfile"_s, QDir().relativeFilePath(File(u"out/r.org"_s)))};
  const QString build = u"action.sandcastle.mrefbuilder"_s;
  RunActions({}, ActionText(build, output + QStringList{u"assemblies = \"/t/a.dll\" +\n\"/t/my b.dll\""_s,
                                                        u"dependencyassemblies = \"c.dll\""_s}));
  EXPECT_THAT(GetArguments(u"MRefBuilder.exe"_s),
              ElementsAre(u"/t/a.dll"_s, u"/t/my b.dll"_s, u"/dep:c.dll"_s, u"/out:"_s + File(u"out/r.org"_s),
                          u"/internal-"_s));
  EXPECT_EQ(GetStartFolder(u"MRefBuilder.exe"_s), File(u"out"_s));

  Write(u"set/1.dll"_s, {});
  Write(u"set/2.dll"_s, {});
  const QString fileSet = ActionText(
      u"fileset"_s,
      {Quoted(u"basedirectory"_s, File(u"set"_s)), u"sortby = fsNameNatural"_s, u"sortascending = true"_s},
      ActionText(u"fileset.patternlist"_s, {u"name = PATTERNLIST"_s},
                 ActionText(u"fileset.pattern"_s, {u"item = \"*.dll\""_s})));
  const QStringList sets = {u"useinputfileset = true"_s, u"inputfilesetname = F"_s,
                            u"usedependencyfileset = true"_s, u"dependencyfilesetname = F"_s,
                            u"includeinternal = true"_s};
  RunActions({}, ActionText(u"action.fileset.define"_s, {u"filesetname = F"_s}, fileSet) +
                     ActionText(build, output + sets));
  EXPECT_THAT(
      GetArguments(u"MRefBuilder.exe"_s),
      ElementsAre(File(u"set/1.dll"_s), File(u"set/2.dll"_s), u"/dep:"_s + File(u"set/1.dll"_s),
                  u"/dep:"_s + File(u"set/2.dll"_s), u"/out:"_s + File(u"out/r.org"_s), u"/internal+"_s));
  EXPECT_THAT(RunActions({}, ActionText(build, output + sets)),
              Contains(u"  Error: File set object not found: F"_s));
}

TEST_F(SandCastle, AssemblesAndTransforms) {
  const QString manifest = u"manifestfile = \"my m.xml\""_s;
  RunActions({}, ActionText(u"action.sandcastle.buildassembler"_s,
                            {manifest, Quoted(u"configfile"_s, File(u"a.config"_s))}));
  EXPECT_THAT(GetArguments(u"BuildAssembler.exe"_s),
              ElementsAre(u"my m.xml"_s, u"/config:"_s + File(u"a.config"_s)));
  EXPECT_THAT(RunActions({}, ActionText(u"action.sandcastle.buildassembler"_s, {manifest})),
              Contains(u"  Error: Configuration is empty"_s));

  RunActions({}, ActionText(u"action.sandcastle.xsltransform"_s,
                            {u"transformfiles = \"1.xsl\" +\n\"\" +\n\"2.xsl\""_s,
                             Quoted(u"inputfile"_s, File(u"in.xml"_s)), u"outputfile = \"out.xml\""_s,
                             u"arguments = \"key\\=%v%\" +\n\"title\\=My \\\"API\\\"\" +\n\"t\\=a b\""_s}));
  EXPECT_THAT(GetArguments(u"XslTransform.exe"_s),
              ElementsAre(u"/xsl:1.xsl"_s, u"/xsl:2.xsl"_s, File(u"in.xml"_s), u"/arg:key=%v%"_s,
                          u"/arg:title=My"_s, u"API"_s, u"/arg:t=a b"_s, u"/out:out.xml"_s));
}

TEST_F(SandCastle, FindsToolsThatAreInstalled) {
  Write(u"programs/Sandcastle/ProductionTools/MRefBuilder.exe"_s, {});
  const TProcessVariable programs("PROGRAMFILES", File(u"programs"_s).toUtf8());
  const auto options = LoadOptions<TKQSandCastleOptions>();
  EXPECT_EQ(options->GetMRefBuilderPath(), File(u"programs/Sandcastle/ProductionTools/MRefBuilder.exe"_s));
  EXPECT_EQ(options->GetXslTransformPath(), QString());
}

}  // namespace
}  // namespace Tarvo
