// What compilers get of a project.
#include <QDir>

#include "Tools.h"
#include "Utils/ForHosts/MiniReg.h"
#include "Utils/RunProcess.h"
#include "Utils/Streams.h"
#include "Utils/StringList.h"

namespace Tarvo {
namespace {

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::IsEmpty;

const QString CSharp = u"action.dotnet.csproj"_s, Basic = u"action.vb.net.project"_s,
              JSharp = u"action.dotnet.jsharp.proj"_s, Builder = u"action.borland.csharp.project"_s;

class ProjectCompilers : public TDotNetTest {
 protected:
  void UseStandIns() {
    for (const QString& tool : {u"csc.exe"_s, u"vbc.exe"_s, u"vjc.exe"_s, u"resgen.exe"_s}) StandIn(tool);
  }
  std::vector<QString> Build(const QString& action, const QString& project, const QByteArray& content,
                             QStringList properties = {u"configname = debug"_s},
                             const QString& script = {}) const {
    Write(u"my project/"_s + project, content);
    properties += Quoted(u"projectfile"_s, File(u"my project/"_s + project));
    return RunActions({}, ActionText(action, properties, script));
  }
  std::vector<QString> GetOptions() const { return GetLines(u"my project/kqresp.rsp"_s); }
};

// A project of Visual Studio.
QByteArray Project(const QByteArray& language, const QByteArray& settings, const QByteArray& config,
                   const QByteArray& more = {}) {
  return "<VisualStudioProject><" + language + " SchemaVersion='2.0'><Build><Settings " + settings +
         "><Config Name='Release'/><Config Name='Debug' " + config + "/></Settings>" + more +
         "</Build><Files><Include><File RelPath='src\\a,b.x' BuildAction='Compile'/><File RelPath='c.x' "
         "Link='%C%.x' BuildAction='Compile'/><File RelPath='d.x' BuildAction='None'/></Include></Files></" +
         language + "></VisualStudioProject>";
}

TEST_F(ProjectCompilers, GetOptionsFromTheProject) {
  const QByteArray imports = "<Imports><Import Namespace='A'/><Import Namespace='B.C'/></Imports>";
  const QByteArray builderProject =
      "<BorlandProject><CSharp.Personality><Options><OptionsSet Name='Debug' DebugInformation='True' "
      "BaseAddress='1'><Options><Options Name='OutputDirectory'>bin</Options><Options "
      "Name='Warning'>2</Options>"
      "<Options Name='ivUnsafe'>True</Options><Options Name='TargetName'>My App</Options>"
      "<Options Name='TargetType'>Console</Options><Options Name='DefaultNamespace'>A</Options></Options>"
      "</OptionsSet></Options><FileList><File FileName='a.cs' ContainerId='CSharpCompiler'/>"
      "<File FileName='System.XML' ContainerId='DotNetAssemblyCompiler'/>"
      "<File FileName='forms\\a.resx' Parent='a.cs' ContainerId='ResXCompiler'/>"
      "<File FileName='img\\a.png' ContainerId='PNG'/><File FileName='a.ico' ContainerId='ico'/></FileList>"
      "</CSharp.Personality></BorlandProject>";
  const QString responseFile = u'@' + File(u"my project/kqresp.rsp"_s);
  const auto out = [this](const QString& file) {
    return u"/out:\""_s + File(u"my project/"_s + file) + u'"';
  };
  const struct {
    QString Action, File;
    QByteArray Content;
    QString Tool;
    std::vector<QString> Arguments, Options;
  } cases[] = {
      {CSharp,
       u"a.csproj"_s,
       Project("CSHARP",
               "AssemblyName='My App' OutputType='WinExe' ApplicationIcon='a.ico' StartupObject='A.B' "
               "RootNamespace='A'",
               "OutputPath='bin\\Debug\\' AllowUnsafeBlocks='true' BaseAddress='1' "
               "CheckForOverflowUnderflow='True' DefineConstants='DEBUG;TRACE' DocumentationFile='a.xml' "
               "DebugSymbols='ON' FileAlignment='4096' NoWarn='1' TreatWarningsAsErrors='true' "
               "WarningLevel='3'"),
       u"csc.exe"_s,
       {responseFile},
       {u"/filealign:4096"_s, u"/doc:a.xml"_s, u"/checked+"_s, u"/unsafe"_s, u"/warn:3"_s,
        u"/win32icon:a.ico"_s, u"/target:winexe"_s, u"/debug:full"_s, u"/nowarn:1"_s, u"/warnaserror+"_s,
        u"/define:DEBUG;TRACE"_s, u"/main:A.B"_s, out(u"bin/Debug/My App.exe"_s), u"\"src/a,b.x\""_s,
        u"%C%.x"_s}},
      {CSharp,
       u"a.csdproj"_s,
       Project("ECSHARP", "OutputType='Library'", "Optimize='true'"),
       u"csc.exe"_s,
       {u"/noconfig"_s, u"/nostdlib"_s, responseFile},
       {u"/checked-"_s, u"/warn:0"_s, u"/target:library"_s, u"/optimize"_s, out(u"a.dll"_s),
        u"\"src/a,b.x\""_s, u"%C%.x"_s}},
      {Basic,
       u"a.vbproj"_s,
       Project("VisualBasic", "RootNamespace='A' OutputType='Exe' DelaySign='true' OptionStrict='On'",
               "DefineConstants='DEBUG=False' DefineDebug='true' DefineTrace='true' "
               "RemoveIntegerChecks='true'",
               imports),
       u"vbc.exe"_s,
       {responseFile},
       {u"/delaysign"_s, u"/imports:A,B.C"_s, u"/removeintchecks"_s, u"/optionstrict"_s,
        u"/optioncompare:text"_s, u"/rootnamespace:A"_s, u"/target:exe"_s, u"/define:DEBUG=True,TRACE=True"_s,
        out(u"a.exe"_s), u"\"src/a,b.x\""_s, u"%C%.x"_s}},
      {Basic,
       u"a.vbdproj"_s,
       Project("EVisualBasic", "OptionCompare='Binary'", "", imports),
       u"vbc.exe"_s,
       {u"/netcf"_s, responseFile},
       {u"/netcf"_s, u"/imports:A,B.C"_s, u"/target:library"_s, out(u"a.dll"_s), u"\"src/a,b.x\""_s,
        u"%C%.x"_s}},
      {JSharp,
       u"a.vjsproj"_s,
       Project("VISUALJSHARP", "AssemblyName='My' RootNamespace='A' StartupObject='A.B'",
               "AdditionalOptions='/x:all /y' WarningLevel='x'"),
       u"vjc.exe"_s,
       {responseFile},
       {u"/x:all /y"_s, u"/warn:0"_s, u"/target:library"_s, out(u"My.dll"_s), u"\"src/a,b.x\""_s,
        u"%C%.x"_s}},
      {Builder,
       u"a.bdsproj"_s,
       builderProject,
       u"csc.exe"_s,
       {responseFile},
       {u"/checked-"_s, u"/unsafe"_s, u"/warn:2"_s, u"/target:exe"_s, u"/reference:System.Xml.dll"_s,
        u"/debug:full"_s, u"/resource:obj/Debug/N.Form.resources"_s, u"/resource:img/a.png,A.img.a.png"_s,
        out(u"bin/My App.exe"_s), u"a.cs"_s}}};
  UseStandIns();
  Write(u"4.5/System.Xml.dll"_s, {});
  Write(u"my project/a.cs"_s, "namespace N { public class Form");
  for (const auto& [action, file, content, tool, arguments, options] : cases) {
    EXPECT_THAT(Build(action, file, content), Contains(u"  Success: Project Compiled OK."_s));
    EXPECT_EQ(GetArguments(tool), arguments) << file.toStdString();
    EXPECT_THAT(GetOptions(), ElementsAreArray(options)) << file.toStdString();
  }
}

// The compiler looks for a bare name itself.
TEST_F(ProjectCompilers, GetTheReferencesOfTheProject) {
  UseStandIns();
  StandIn(u"tlbimp.exe"_s);
  StandIn(u"aximp.exe"_s);
  for (const QString& file :
       {u"4.5/System.Xml.dll"_s, u"gac/a"_s, u"tools/Registered.dll"_s, u"my.tlb"_s,
        u"my project/lib/Hint.dll"_s, u"my project/lib/Found.dll"_s, u"my project/bin/Copy.dll"_s,
        u"my project/bin/Interop.Copy.dll"_s, u"my project/bin/AxCopy.dll"_s})
    Write(file, {});
  RegSetString(TRegistryRoot::LocalMachine,
               u"SOFTWARE\\Microsoft\\.NETFramework\\AssemblyFolders\\my tools\\"_s, File(u"tools"_s));
  RegSetString(TRegistryRoot::ClassesRoot, u"TypeLib\\{R}\\1.0\\0\\win32\\"_s, File(u"my.tlb"_s));
  RegSetString(TRegistryRoot::ClassesRoot, u"TypeLib\\{R}\\1.0\\PrimaryInteropAssemblyName"_s,
               u"Maker, Version=1.2, PublicKeyToken=b03f"_s);
  const QByteArray library = "Guid='{R}' VersionMajor='1' VersionMinor='0' Lcid='0' ";
  const std::pair<QByteArray, QStringList> references[] = {
      {"AssemblyName='Copy' Private='True'", {u"bin/Copy.dll"_s}},
      {"AssemblyName='Copy' Private='true'", {u"Copy.dll"_s}},
      {"AssemblyName='System.Xml' HintPath='..\\WINDOWS\\System.XML.dll'", {u"System.Xml.dll"_s}},
      {"AssemblyName='Hint' HintPath='lib\\Hint.dll'", {u"lib/Hint.dll"_s}},
      {"AssemblyName='Registered.dll' AssemblyFolderKey='hklm\\dn\\my tools' HintPath='lib\\Hint.dll'",
       {File(u"tools/Registered.dll"_s)}},
      {"AssemblyName='Hint' AssemblyFolderKey='hklm\\dn\\my tools' HintPath='lib\\Hint.dll'",
       {u"lib/Hint.dll"_s}},
      {"AssemblyName='System.Compact' Platform='Pocket PC'", {u"/sdk/System.Compact.dll"_s}},
      {"AssemblyName='System.Full' Platform='Desktop'", {}},
      {"Project='{1}' Name='Copy'", {u"bin/Copy.dll"_s}},
      {"Project='{2}' Name='Found'", {u"lib/Found.dll"_s}},
      {"Project='{3}' Name='Elsewhere'", {u"Elsewhere.dll"_s}},
      {"WrapperTool='tlbimp' Name='Copy' Private='True'", {u"bin/Interop.Copy.dll"_s}},
      {"WrapperTool='tlbimp' Name='My' " + library, {u"bin/Interop.My.dll"_s}},
      {"WrapperTool='AxImp' Name='AxCopy' Private='True'", {u"bin/AxCopy.dll"_s, u"bin/Copy.dll"_s}},
      {"WrapperTool='aximp' Name='AxMy' " + library, {u"bin/AxMy.dll"_s, u"bin/My.dll"_s}},
      {"WrapperTool='primary' " + library, {File(u"gac/Maker/1.2__b03f/Maker.dll"_s)}}};
  QByteArray elements;
  std::vector<QString> expected;
  for (const auto& [attributes, paths] : references) {
    elements += "<Reference " + attributes + "/>";
    for (const QString& path : paths) expected.push_back(u"/reference:"_s + path);
  }
  const QByteArray project = Project("ECSHARP", "><Platform Name='Pocket PC'/", "OutputPath='bin'",
                                     "<References>" + elements + "</References>");
  const QStringList properties = {u"configname = Debug"_s, u"sdkpath = \"/sdk\""_s,
                                  u"liblocations = \"lib\""_s};
  const QString script =
      ActionText(u"action.script"_s, {u"name = OnResolveProjectReference"_s,
                                      u"script = \"ResolvedAssemblyFilePath = 'lib/' + AssemblyName\""_s});
  EXPECT_THAT(Build(CSharp, u"a.csdproj"_s, project, properties, script),
              Contains(u"  Warning: Warning! - Attempting to resolve project reference : Found"_s));
  std::vector<QString> options = GetOptions();
  std::erase_if(options, [](const QString& option) { return !option.startsWith(u"/reference:"); });
  EXPECT_THAT(options, ElementsAreArray(expected));
}

TEST_F(ProjectCompilers, PutFilesWhereTheyBelong) {
  const struct {
    QString Action, File;
    QByteArray Language;
    QString Config, Folder;
  } cases[] = {{CSharp, u"a.csproj"_s, "CSHARP", u"Debug|.NET"_s, u"Debug"_s},
               {CSharp, u"a.csdproj"_s, "ECSHARP", u"Debug|Pocket PC"_s, u"Debug"_s},
               {CSharp, u"a.csdproj"_s, "ECSHARP", u"Debug|Smartphone"_s, u"Smartphone/Debug"_s}};
  UseStandIns();
  Write(u"my project/App.config"_s, "settings");
  Write(u"my project/Other.Config"_s, "other");
  for (const auto& [action, file, language, config, folder] : cases) {
    QByteArray project = Project(language, "OutputType='Exe'", "OutputPath='bin'");
    project.replace("'Debug'", '\'' + config.toUtf8() + '\'');
    Write(u"my project/bin/a.exe.config"_s, "old");
    EXPECT_THAT(
        Build(action, file, project, {Quoted(u"configname"_s, config), u"copyconfigfiles = true"_s}),
        Contains(u"  Information: Copying : App.config to "_s + File(u"my project/bin/a.exe.config"_s)));
    EXPECT_EQ(ReadFile(File(u"my project/bin/a.exe.config"_s)), "settings");
    EXPECT_EQ(ReadFile(File(u"my project/bin/Other.Config"_s)), "other");
    QDir objects(File(u"my project/obj"_s));
    EXPECT_TRUE(objects.exists(folder)) << folder.toStdString();
    objects.removeRecursively();
  }
}

TEST_F(ProjectCompilers, DoNotRunWithoutAWholeProject) {
  const auto withConfigs = [](const QByteArray& configs) {
    return "<VisualStudioProject><CSHARP SchemaVersion='2.0'><Build><Settings>" + configs +
           "</Settings></Build></CSHARP></VisualStudioProject>";
  };
  const struct {
    QString Action, File;
    QByteArray Content;
    QString Error;
  } cases[] = {
      {CSharp, u"a.csproj"_s, "<a>\n</b>", u"      Line   : 2"_s},
      {CSharp, u"a.csproj"_s, "<Project xmlns='http://schemas.microsoft.com/developer/msbuild/2003'/>",
       u"  Error: a.csproj is a Visual Studio 2005 project file (MSBuild.) It needs to be compiled with the MSBuild action."_s},
      {CSharp, u"a.csproj"_s, Project("VisualBasic", "", ""),
       u"  Error: Invalid Visual Studio Project Version"_s},
      {Builder, u"a.bdsproj"_s, "<BorlandProject/>",
       u"  Error: Unable to find Settings node in project document"_s},
      {CSharp, u"a.csproj"_s, withConfigs(""), u"  Error: Unable to load Config Nodes in project document"_s},
      {CSharp, u"a.csproj"_s, withConfigs("<Config Name='x'/>"),
       u"  Error: Configuration : debug - not found in project file"_s},
      {CSharp, u"a.csproj"_s, withConfigs("<Config Name='Debug'/>"), u"  Error: No Files to compile!"_s},
      {CSharp, u"a.csproj"_s, Project("CSHARP", "", "OutputPath='D:\\out\\'"),
       u"  Error: Unable to create output directory : D:\\out\\"_s},
      {Basic, u"a.vbproj"_s, Project("VisualBasic", "", ""), u"  Error: Error loading compiler setttings!"_s},
      {CSharp, u"a.csproj"_s,
       Project("CSHARP", "", "", "<References><Reference Project='{1}' Name='B'/></References>"),
       u"  Error: Unable to resolve project reference: B"_s}};
  UseStandIns();
  for (const auto& [action, file, content, error] : cases)
    EXPECT_THAT(Build(action, file, content), AllOf(Contains(error), Contains(u"The run has failed."_s)));
  EXPECT_THAT(GetArguments(u"csc.exe"_s), IsEmpty());
}

TEST_F(ProjectCompilers, ReallyWorkWithMono) {
  if (!QDir(u"/usr/lib/mono/4.5"_s).exists()) GTEST_SKIP() << "needs Mono";
  Write(u"my project/Form1.cs"_s,
        "using System.Resources;\nnamespace Demo.Tools\n{\npublic class Form1\n{\nstatic void Main() {\n"
        "System.Console.WriteLine(new ResourceManager(typeof(Form1)).GetString(\"hi\"));\n}}}");
  Write(u"my project/Form1.resx"_s,
        "<root><resheader name='resmimetype'><value>text/microsoft-resx</value></resheader>"
        "<resheader name='version'><value>1.3</value></resheader>"
        "<resheader name='reader'><value>System.Resources.ResXResourceReader</value></resheader>"
        "<resheader name='writer'><value>System.Resources.ResXResourceWriter</value></resheader>"
        "<data name='hi'><value>hello</value></data></root>");
  EXPECT_THAT(
      Build(
          CSharp, u"a.csproj"_s,
          "<VisualStudioProject><CSHARP SchemaVersion=\"2.0\"><Build><Settings AssemblyName=\"R&D&#233;\" "
          "OutputType=\"Exe\"><Config Name=\"Debug\" OutputPath=\"bin\\Debug\\\"/></Settings></Build><Files>"
          "<Include><File RelPath=\"Form1.cs\" BuildAction=\"Compile\"/><File RelPath=\"Form1.resx\" "
          "DependentUpon=\"Form1.cs\" BuildAction=\"EmbeddedResource\"/></Include></Files></CSHARP>"
          "</VisualStudioProject>"),
      Contains(u"The run has succeeded."_s));
  TStringList output;
  EXPECT_EQ(RunProcess(u"mono"_s, u"\"bin/Debug/R&Dé.exe\""_s, true, File(u"my project"_s), &output), 0);
  EXPECT_THAT(output, ElementsAre(u"hello"_s));
}

}  // namespace
}  // namespace Tarvo
