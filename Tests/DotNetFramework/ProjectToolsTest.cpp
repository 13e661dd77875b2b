// What tools make of the resources, licences and references of a project.
#include <QDir>

#include "Actions/Service.h"
#include "PlugIns/DotNetFramework/ProjectTools.h"
#include "Tools.h"
#include "Utils/MiniReg.h"
#include "Utils/Objects/ClassTable.h"
#include "Utils/RunProcess.h"
#include "Utils/Streams.h"
#include "Utils/XML/XML.h"

namespace Tarvo {
namespace {

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

// Prepares what its elements say, and lists the options that come of it. The language of its project has one
// class for each source, which is named in it.
class TPrepareAction : public TKQManagedCompilerAction {
 public:
  static void Describe(TClass<TPrepareAction, TKQManagedCompilerAction>& c) {
    using T = TPrepareAction;
    c.StoredAs("test.prepare").Title("Prepare");
    c.Property("ProjectDir", &T::ProjectDir);
    c.Property("RootNameSpace", &T::RootNameSpace);
    c.Property("CFResGen", &T::CFResGen);
    c.Property("IsCompact", &T::FIsCompact);
    c.Property("Elements", &T::FElements);
  }
  QString GetDotNetTool() const override { return u"csc.exe"_s; }
  bool IsCompactFramework() const override { return FIsCompact; }
  QString DetectNameSpace(const QString& sourceFile) const override {
    return QString::fromUtf8(ReadFile(sourceFile));
  }

 protected:
  bool Execute() override {
    IsFromProject = true;
    const QString folder = GetProjectFolder();
    const TProjectPlaces places{.ProjectFolder = folder,
                                .OutputFolder = folder + u"bin/"_s,
                                .ObjectFolder = folder + u"obj/My Debug/"_s,
                                .AssemblyFile = u"App.exe"_s,
                                .KeyFile = folder + u"my key.snk"_s};
    TProjectTools tools(*this, places);
    tools.FindResgen();
    TXMLDocument project;
    EXPECT_TRUE(project.LoadFromText(u"<P>"_s + FElements + u"</P>"_s));
    for (const TXMLNode& element : project.GetElement().GetElements()) {
      if (element.GetName() == u"File") tools.ProcessVSEmbeddedResource(element);
      if (element.GetName() == u"Tlb") tools.GenerateInterop(element);
      if (element.GetName() == u"Ax") tools.GenerateAxInterop(element);
      if (element.GetName() == u"Primary")
        AddLine(References, tools.GetPrimaryInterop(TDotNetVSVersion::vs2003, element));
    }
    for (const auto& [name, files] : {std::pair(u"resources "_s, Resources),
                                      {u"win32 "_s, Win32Resources},
                                      {u"embedded "_s, EmbeddedFiles},
                                      {u"licenses "_s, CompiledLicenses},
                                      {u"references "_s, References}})
      for (const QString& file : TStringList::FromText(files))
        LogInfo(name + TPathUtils::ExtractRelativePath(file, folder));
    return true;
  }

 private:
  bool FIsCompact = false;
  QString FElements;
};

class ProjectTools : public TDotNetTest {
 protected:
  static void SetUpTestSuite() { ActionService().RegisterAction<TPrepareAction>(u"Tests"_s, {}); }
  void SetUp() override { QDir(File({})).mkpath(u"bin"_s); }

  std::vector<QString> Prepare(QString elements, QStringList properties = {}) const {
    properties << Quoted(u"projectdir"_s, File({})) << Quoted(u"elements"_s, elements.replace(u'"', u'\''));
    return RunActions({}, ActionText(u"test.prepare"_s, properties));
  }
};

const QString Root = u"rootnamespace = App"_s;

TEST_F(ProjectTools, NameResourcesAsProgramsFindThem) {
  StandIn(u"resgen.exe"_s);
  for (const QString& file : {u"img/a b.resx"_s, u"Form1.resx"_s, u"Form1.de.resx"_s, u"None.cs"_s,
                              u"a.res"_s, u"b.RESOURCES"_s, u"c.bmp"_s})
    Write(file, {});
  Write(u"Form1.cs"_s, "Demo.Form1");
  const struct {
    QString Element, Option;
    QStringList Properties;
  } cases[] = {
      {u"RelPath='img\\a b.resx'"_s, u"resources obj/My Debug/App.img.a b.resources"_s, {Root}},
      {u"Link='img\\a b.resx' RelPath='x'"_s, u"resources obj/My Debug/img.a b.resources"_s, {}},
      {u"RelPath='Form1.resx' DependentUpon='Form1.cs'"_s,
       u"resources obj/My Debug/Demo.Form1.resources"_s,
       {Root}},
      {u"RelPath='Form1.de.resx' DependentUpon='Form1.cs'"_s,
       u"resources obj/My Debug/Demo.Form1.de.resources"_s,
       {}},
      {u"RelPath='a.res' DependentUpon='None.cs'"_s, u"resources obj/My Debug/App.None.resources"_s, {Root}},
      {u"RelPath='a.res' DependentUpon='None.cs'"_s, u"resources obj/My Debug/None.resources"_s, {}},
      {u"RelPath='a.res'"_s, u"win32 a.res"_s, {Root}},
      {u"RelPath='b.RESOURCES'"_s, u"resources b.RESOURCES"_s, {Root}},
      {u"RelPath='c.bmp'"_s, u"embedded c.bmp"_s, {Root}}};
  for (const auto& [element, option, properties] : cases)
    EXPECT_THAT(Prepare(u"<File "_s + element + u"/>"_s, properties), Contains(u"  Information: "_s + option))
        << element.toStdString();
  EXPECT_THAT(GetArguments(u"resgen.exe"_s),
              ElementsAre(File(u"a.res"_s), File(u"obj/My Debug/None.resources"_s)));
  EXPECT_EQ(GetStartFolder(u"resgen.exe"_s), File({}));
}

}  // namespace
}  // namespace Tarvo
