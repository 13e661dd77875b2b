#include <QDir>

#include "Actions/TestContext.h"
#include "DotNetFramework/Tools.h"
#include "PageTools.h"
#include "PlugIns/DotNetFramework/NDoc.h"
#include "PreparedDialogs.h"

namespace Tarvo {
namespace {

using testing::Contains;
using testing::ElementsAre;

const QString Tool = u"NDocConsole.exe"_s;

class NDoc : public TDotNetTest {
 protected:
  void SetUp() override {
    FindOptions<TKQNDocOptions>()->SetNDocLocation(File(u"4.5/"_s + Tool));
    StandIn(Tool);
  }
  void TearDown() override {
    FindOptions<TKQNDocOptions>()->SetNDocLocation({});
    TDotNetTest::TearDown();
  }
  std::vector<QString> Run(QStringList properties) {
    return RunActions({{.Name = u"V"_s, .DefaultValue = u"My"_s}},
                      ActionText(u"action.ndoc.execute"_s, properties << u"verbose = true"_s));
  }
};

TEST_F(NDoc, PassesWhatTheActionSays) {
  const QStringList documenter = {u"documenter = docMSDN"_s,
                                  u"msdnprops = \"Title\\=%V% API\" +\n\"LangID\\=\""_s};
  Write(u"my docs/a.ndoc"_s, {});
  Run(documenter + QStringList{Quoted(u"projectfile"_s, QDir().relativeFilePath(File(u"my docs/a.ndoc"_s)))});
  EXPECT_THAT(GetArguments(Tool),
              ElementsAre(u"-documenter=MSDN"_s, u"-project="_s + File(u"my docs/a.ndoc"_s), u"-verbose"_s));
  EXPECT_EQ(GetStartFolder(Tool), File(u"my docs"_s));

  const QString assemblies = u"ndocmode = ndocAssemblies"_s;
  Run(documenter + QStringList{assemblies, u"assemblies = \"a b.dll\\=\" +\n\"b.dll\\=b.xml\""_s,
                               u"namespacesummfile = \"s.txt\""_s});
  EXPECT_THAT(GetArguments(Tool),
              ElementsAre(u"a b.dll"_s, u"b.dll,b.xml"_s, u"-documenter=MSDN"_s, u"-Title=My API"_s,
                          u"-verbose"_s, u"-namespacesummaries=s.txt"_s));
  EXPECT_EQ(GetStartFolder(Tool), File(u"4.5"_s));
  EXPECT_THAT(Run({assemblies}), Contains(u"  Error: No assemblies found"_s));

  Run({u"ndocmode = ndocFindAssemblies"_s, Quoted(u"finddirectory"_s, File(u"my docs/"_s)),
       u"maximumdepth = \"2\""_s});
  EXPECT_THAT(GetArguments(Tool), ElementsAre(u"-recurse="_s + File(u"my docs,2"_s), u"-verbose"_s));
}

TEST_F(NDoc, AddsPropertiesThatAStoredListLacks) {
  const auto action = New<TKQNDocAction>();
  Set(*action, u"MSDNProps", u"title=X"_s);
  action->Loaded();
  const TStringList lines =
      TStringList::FromText(action->GetClass().FindProperty(u"MSDNProps")->GetText(*action));
  ASSERT_EQ(lines.size(), 59u);
  EXPECT_EQ(lines[0], u"title=X"_s);
  EXPECT_EQ(lines[1], u"OutputDirectory="_s);
}

TEST_F(NDoc, OffersTheDocumentersOfTheVersion) {
  const auto action = New<TKQNDocAction>();
  TOpenPages pages(*action);
  const auto choose = [&](TDocumenter documenter, TNDocVersion version) {
    pages.Change(1, u"Documenter", int(documenter));
    pages.Change(0, u"NDocVersion", int(version));
    return TDocumenter(pages.GetPage(1).GetValue("Documenter").ToInteger());
  };
  using enum TDocumenter;
  using enum TNDocVersion;
  EXPECT_EQ(choose(docVSDotNet2003, NDoc13), docVSDotNet2003);
  EXPECT_EQ(choose(docVSDotNet2003, NDoc12), docDefault);
  EXPECT_EQ(choose(docMSDN, NDoc13), docMSDN);
  EXPECT_EQ(choose(docHtmlHelp2, NDoc13), docDefault);
}

TEST_F(NDoc, FindsWhatTheCompilerHasWrittenDown) {
  Write(u"a.dll"_s, {});
  Write(u"a.xml"_s, {});
  TPreparedDialogs dialogs;
  dialogs.Files = {File(u"a.dll"_s)};
  dialogs.Page = [](TPropertyPage& page) {
    EXPECT_FALSE(page.IsComplete());
    const TPageControl& assembly = page.GetControls().front();
    page.Change(assembly, *assembly.GetData().Buttons.front().Editor(page, {}));
    return page.IsComplete();
  };
  const auto action = New<TKQNDocAction>();
  const TOpenPages pages(*action);
  for (const TPageControl& control : pages.GetPage(0).GetControls()) {
    if (control.GetData().Kind != TPageControl::TKind::List) continue;
    const auto line = control.GetData().Additions.front().Editor(pages.GetPage(0), {});
    EXPECT_EQ(line, File(u"a.dll"_s) + u'=' + File(u"a.xml"_s));
    EXPECT_EQ(control.GetData().Show(*line), File(u"a.dll"_s) + u" (a.xml)"_s);
  }
}

}  // namespace
}  // namespace Tarvo
