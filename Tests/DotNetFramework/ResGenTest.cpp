#include "PageTools.h"
#include "PlugIns/DotNetFramework/ResGenAction.h"
#include "Tools.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {
namespace {

using testing::Contains;
using testing::ElementsAre;

// Takes any version for one that is installed.
class TAnyResGen : public TKQResGenAction {
 public:
  static void Describe(TClass<TAnyResGen, TKQResGenAction>& c) {
    c.StoredAs("test.resgen").Title("Any ResGen");
    c.Property("Tool", &TAnyResGen::FTool);
  }

 protected:
  bool BeforeGetCommandLine() override { return true; }
  QString GetExecutable() override { return FTool; }

 private:
  QString FTool;
};

class ResGen : public TDotNetTest {};

TEST_F(ResGen, SaysWhatAnOldToolLeavesOut) {
  ActionService().RegisterAction<TAnyResGen>(u"Tests"_s, {});
  StandIn(u"resgen.exe"_s);
  EXPECT_THAT(
      RunActions({}, ActionText(u"test.resgen"_s, {Quoted(u"tool"_s, File(u"4.5/resgen.exe"_s)),
                                                   u"overridesdkdefault = true"_s, u"sdkversion = \"v1.1\""_s,
                                                   u"inputfiles = \"a.txt\" +\n\"b.txt\" +\n\"c.txt\""_s,
                                                   u"outputfile = \"a.resources\""_s})),
      Contains(
          u"  Warning: The .NET SDK v1.1 compiles one file at a time. These are left out: b.txt, c.txt"_s));
  EXPECT_THAT(GetArguments(u"resgen.exe"_s), ElementsAre(u"a.txt"_s, u"a.resources"_s));
}

TEST_F(ResGen, KeepsAFileThatWasTypedOnly) {
  const auto action = New<TKQResGenAction>();
  const TOpenPages pages(*action);
  TPropertyPage& page = pages.GetPage(pages.GetPageCount() - 1);
  for (const QString& file : {u"a.resx"_s, u"b.resx"_s}) {
    page.SetValue("NewInputFiles", file);
    page.WriteActionData(*action);
  }
  EXPECT_EQ(action->GetFormattedDescription(), u"Resource Compiler [ResGen] [ Input Files: 2 ]"_s);
}

}  // namespace
}  // namespace Tarvo
