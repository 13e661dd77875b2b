#include "Actions/UnitTestXML.h"
#include "Support.h"
#include "Utils/FormatSettings.h"

namespace Tarvo {
namespace {

TEST(UnitTestXML, TellsWhatHasFailed) {
  const TDateTime start{46381.5};
  const TKQUnitTestRun run = GetResultsTotal(
      {{.Result = true, .Executed = true, .Name = u"A"_s, .Time = 2, .StartTime = start, .EndTime = start},
       {.Executed = true, .Name = u"\"B\" & C"_s, .Message = u"<a>\x01\r\n]]]>>"_s, .Time = 3},
       {.Result = true, .Name = u"D"_s, .StackTrace = u"%s"_s, .Time = 100}},
      u"Nightly <1>"_s);
  EXPECT_EQ(run.AsXmlString(),
            u"<KQUnitTestRun Name=\"Nightly &lt;1&gt;\" TotalRun=\"3\" TotalNotRun=\"1\" TotalPassed=\"1\" "
            u"TotalFailed=\"1\" TotalDuration=\"5\"><Results>"
            u"<KQUnitTestResult Name=\"A\" Executed=\"true\" Result=\"true\" Time=\"2\" "
            u"StartTime=\"2026-12-25T12:00:00.000\" EndTime=\"2026-12-25T12:00:00.000\"> "
            u"<Message><![CDATA[]]></Message> <StackTrace><![CDATA[]]></StackTrace></KQUnitTestResult>"
            u"<KQUnitTestResult Name=\"&quot;B&quot; &amp; C\" Executed=\"true\" Result=\"false\" Time=\"3\" "
            u"StartTime=\"1899-12-30T00:00:00.000\" EndTime=\"1899-12-30T00:00:00.000\"> "
            u"<Message><![CDATA[<a> \r\n]>>]]></Message> <StackTrace><![CDATA[]]></StackTrace>"
            u"</KQUnitTestResult>"
            u"<KQUnitTestResult Name=\"D\" Executed=\"false\" Result=\"true\" Time=\"100\" "
            u"StartTime=\"1899-12-30T00:00:00.000\" EndTime=\"1899-12-30T00:00:00.000\"> "
            u"<Message><![CDATA[]]></Message> <StackTrace><![CDATA[%s]]></StackTrace></KQUnitTestResult>"
            u"</Results></KQUnitTestRun>"_s);
}

TEST(UnitTestXML, WritesTheDurationAsTheLocaleHasIt) {
  const TFormatSettings before = FormatSettings();
  SetFormatSettings({.DecimalSeparator = u','});
  const QString text = TKQUnitTestRun{.TotalDuration = 1.5}.AsXmlString();
  SetFormatSettings(before);
  EXPECT_EQ(text,
            u"<KQUnitTestRun Name=\"\" TotalRun=\"0\" TotalNotRun=\"0\" TotalPassed=\"0\" TotalFailed=\"0\" "
            u"TotalDuration=\"1,5\"><Results></Results></KQUnitTestRun>"_s);
}

}  // namespace
}  // namespace Tarvo
