#include <QBuffer>

#include "Actions/OutputMonitor.h"
#include "Actions/TestContext.h"
#include "BuiltIn/CommentAction.h"
#include "BuiltIn/DelayAction.h"
#include "Serialization/DSL.h"

namespace Tarvo {
namespace {

TEST(DelayAction, SaysHowLongItTakes) {
  const struct {
    QString Delay, Description;
  } cases[] = {{u"0"_s, u"Delay 0ms"_s},           {u"1000"_s, u"Delay 1 second"_s},
               {u"1500"_s, u"Delay 1500ms"_s},     {u"3000"_s, u"Delay 3 seconds"_s},
               {u"60000"_s, u"Delay 1 minute"_s},  {u"90000"_s, u"Delay 90 seconds"_s},
               {u"7200000"_s, u"Delay 2 hours"_s}, {u"3660000"_s, u"Delay 61 minutes"_s}};
  const auto action = New<TKQDelayAction>();
  for (const auto& [delay, description] : cases) {
    Set(*action, u"Delay", delay);
    EXPECT_EQ(action->GetDescription(), description);
  }
}

TEST(DelayAction, IsStoredWithoutWhatGoesWithoutSaying) {
  const QString text =
      uR"(project
begin
  target
  begin
    rootaction
    begin
      action.delay
      begin
        description = "DELAY 1 SECOND"
        pauseinterval = 20000000
      end
    end
  end
end)"_s;
  QBuffer file;
  file.setData(text.toUtf8());
  file.open(QIODevice::ReadWrite);
  const auto project = TDSLProjectReader::ReadFromStream(file);
  file.buffer().clear();
  file.seek(0);
  TDSLWriter::WriteToStream(*project, file, TTextEncoding::Utf8);
  const QString written = QString::fromUtf8(file.data());
  EXPECT_TRUE(written.contains(u"pauseinterval = 18000000")) << written.toStdString();
  EXPECT_FALSE(written.contains(u"description"));
}

TEST(DelayAction, IsWatchedByAnOutputMonitor) {
  TTestList list;
  const auto action = list.Add<TKQDelayAction>();
  const auto monitor = New<TKQActionOutputMonitor>();
  monitor->SetMatchString(u"delay 0MS"_s);
  action->AddChildObject(monitor);
  Set(*action, u"Delay", u"0"_s);
  EXPECT_FALSE(list.Run(*action));
  EXPECT_EQ(action->GetActionStatus(), TKQActionStatus::bsError);
  EXPECT_THAT(list.Context->GetLog(),
              testing::ElementsAre(u"Error: Delay 0ms"_s, u"Information: Delay expired, continuing run"_s,
                                   u"Error: Output Monitor : Failing because \"delay 0MS\" found."_s));
}

}  // namespace
}  // namespace Tarvo
