#include "Actions/UnitTestXML.h"

#include "Utils/Text.h"
#include "Utils/XML/XMLText.h"

namespace Tarvo {

namespace {

QString InAttribute(const QString& text) { return EscapeForXML(text, true, false); }
QString InCData(const QString& text) { return EscapeForXML(text, false, true); }
QString InAttribute(TDateTime moment) { return FormatDateTime(u"yyyy-mm-dd'T'hh:nn:ss.zzz"_s, moment); }
QStringView InAttribute(bool value) { return value ? u"true" : u"false"; }

}  // namespace

QString TKQUnitTestResult::AsXmlString() const {
  return Format(
      u"<KQUnitTestResult Name=\"%s\" Executed=\"%s\" Result=\"%s\" Time=\"%d\" StartTime=\"%s\" "
      u"EndTime=\"%s\"> <Message><![CDATA[%s]]></Message> <StackTrace><![CDATA[%s]]></StackTrace>"
      u"</KQUnitTestResult>",
      InAttribute(Name), InAttribute(Executed), InAttribute(Result), Time, InAttribute(StartTime),
      InAttribute(EndTime), InCData(Message), InCData(StackTrace));
}

QString TKQUnitTestRun::AsXmlString() const {
  QString text = Format(
      u"<KQUnitTestRun Name=\"%s\" TotalRun=\"%d\" TotalNotRun=\"%d\" TotalPassed=\"%d\" "
      u"TotalFailed=\"%d\" TotalDuration=\"%s\"><Results>",
      InAttribute(Name), TotalRun, TotalNotRun, TotalPassed, TotalFailed, NumberToLocaleText(TotalDuration));
  for (const TKQUnitTestResult& result : Results) text += result.AsXmlString();
  return text + u"</Results></KQUnitTestRun>"_s;
}

TKQUnitTestRun GetResultsTotal(std::vector<TKQUnitTestResult> results, const QString& name) {
  TKQUnitTestRun run{.Name = name, .TotalRun = int(results.size())};
  for (const TKQUnitTestResult& result : results) {
    ++(!result.Executed ? run.TotalNotRun : result.Result ? run.TotalPassed : run.TotalFailed);
    if (result.Executed) run.TotalDuration += double(result.Time);
  }
  run.Results = std::move(results);
  return run;
}

}  // namespace Tarvo
