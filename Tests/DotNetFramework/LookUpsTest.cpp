#include <QDir>
#include <QDirIterator>

#include "PlugIns/DotNetFramework/AssemblyName.h"
#include "PlugIns/DotNetFramework/RegistryLookUps.h"
#include "Support.h"
#include "Tools.h"
#include "Utils/ForHosts/MiniReg.h"
#include "Utils/ReplaceFile.h"
#include "Utils/Streams.h"

namespace Tarvo {
namespace {

using enum TRegistryRoot;

class RegistryLookUps : public TDotNetTest {};

TEST_F(RegistryLookUps, FindTypeLibrariesByBothFormsOfVersions) {
  RegSetString(ClassesRoot, u"TypeLib\\{L}\\1.A\\0\\win32\\"_s, u"hexadecimal"_s);
  RegSetString(ClassesRoot, u"TypeLib\\{L}\\1.10\\0\\win32\\"_s, u"decimal"_s);
  RegSetString(ClassesRoot, u"TypeLib\\{L}\\2.11\\409\\win32\\"_s, u"other"_s);
  EXPECT_EQ(FindTypLib(u"{L}"_s, 1, 10, 0), u"hexadecimal"_s);
  EXPECT_EQ(FindTypLib(u"{L}"_s, 1, 16, 0), u"decimal"_s);
  EXPECT_EQ(FindTypLib(u"{L}"_s, 2, 11, 0x409), u"other"_s);
  EXPECT_EQ(FindTypLib(u"{L}"_s, 3, 0, 0), QString());
}

TEST_F(RegistryLookUps, FindFoldersOfAssemblies) {
  RegSetString(LocalMachine, u"SOFTWARE\\Microsoft\\.NETFramework\\AssemblyFolders\\My Tools\\"_s,
               u"C:\\Tools"_s);
  EXPECT_EQ(FindAssemblyKeyFolder(u"D:\\old\\my tools"_s), u"C:\\Tools"_s);
  EXPECT_EQ(FindAssemblyKeyFolder(u"my tools"_s), QString());
  EXPECT_EQ(FindAssemblyKeyFolder(u"C:\\Primary Interop Assemblies"_s), QString());
  EXPECT_TRUE(FindAssemblyKeyFolder(u"C:\\primary interop assemblies"_s)
                  .endsWith(u"\\Program Files\\Microsoft.NET\\Primary Interop Assemblies\\"));
}

TEST_F(RegistryLookUps, FindProgramsByTheirWholeName) {
  for (const QString& name : {u"C:|tools|foxc.exe"_s, u"C:|tools|XC.exe"_s})
    RegSetString(LocalMachine, u"Software\\Installed\\"_s + name + u'\\', u"x"_s);
  EXPECT_EQ(FindAssemblyPath(u"xc.exe"_s, LocalMachine, u"Software\\Installed"_s), u"C:\\tools\\XC.exe"_s);
  EXPECT_EQ(FindAssemblyPath(u"c.exe"_s, LocalMachine, u"Software\\Installed"_s), QString());
  EXPECT_EQ(FindAssemblyPath(u"xc.exe"_s, LocalMachine, u"Software\\None"_s), QString());
}

TEST_F(RegistryLookUps, FindTheAssemblyCache) {
  StandIn(u"gacutil.exe"_s);
  EXPECT_EQ(GetGACFolder(), QString());
  Write(u"gac/a"_s, {});
  EXPECT_EQ(GetGACFolder(), File(u"gac/"_s));
  const QString location = u"Software\\Microsoft\\Fusion\\CacheLocation"_s;
  RegSetString(LocalMachine, location, u"/no/such"_s);
  EXPECT_EQ(GetGACFolder(), u"/no/such"_s);
  RegDelValue(LocalMachine, location);
}

// The folders of the cache are named after what they hold: NAME/VERSION_CULTURE_TOKEN/NAME.dll.
TEST(AssemblyName, IsThatOfTheAssemblyCache) {
  const QDir cache(u"/usr/lib/mono/gac"_s);
  if (!cache.exists()) GTEST_SKIP() << "needs Mono";
  QDirIterator files(cache.path(), {u"*.dll"_s}, QDir::Files, QDirIterator::Subdirectories);
  while (files.hasNext()) {
    const QString file = files.next();
    const QStringList parts = file.section(u'/', -2, -2).split(u'_');
    ASSERT_EQ(parts.size(), 3);
    EXPECT_EQ(ReadAssemblyName(file), file.section(u'/', -3, -3) + u", Version="_s + parts[0] +
                                          u", Culture="_s + (parts[1].isEmpty() ? u"neutral"_s : parts[1]) +
                                          u", PublicKeyToken="_s + parts[2]);
  }
}

TEST(AssemblyName, IsMissingInWhatIsNoAssembly) {
  const QString program = u"/usr/lib/mono/4.5/sn.exe"_s;
  if (!QFile::exists(program)) GTEST_SKIP() << "needs Mono";
  const QByteArray whole = ReadFile(program);
  QTemporaryDir folder;
  const QString file = folder.filePath(u"a.dll"_s);
  for (const qsizetype size : {0, 1, 2, 100, 300, 600, 5000}) {
    ReplaceFile(file, whole.first(std::min(size, whole.size())));
    EXPECT_TRUE(MessageOf([&] { ReadAssemblyName(file); }).startsWith(file + u" is no assembly: "_s)) << size;
  }
}

}  // namespace
}  // namespace Tarvo
