#include "Tools.h"

namespace Tarvo {
namespace {

using testing::Contains;
using testing::ElementsAre;

class RegSvcs : public TDotNetTest {};

TEST_F(RegSvcs, StartsBesideTheAssembly) {
  StandIn(u"regsvcs.exe"_s);
  const QString assembly = File(u"My Lib.dll"_s);
  const auto log =
      RunActions({}, ActionText(u"action.dotnet.regsvcs.execute"_s, {Quoted(u"assemblyfile"_s, assembly)}));
  EXPECT_THAT(log, Contains(u"  Information: Command line : regsvcs /fc /reconfig \""_s + assembly + u'"'));
  EXPECT_THAT(GetArguments(u"regsvcs.exe"_s), ElementsAre(u"/fc"_s, u"/reconfig"_s, assembly));
  EXPECT_EQ(GetStartFolder(u"regsvcs.exe"_s), File({}));
}

}  // namespace
}  // namespace Tarvo
