// What a run tells its host of how far it is, and the metrics that the host knows.
#include "Actions/MetricsRegistry.h"
#include "Actions/TestContext.h"
#include "BuiltIn/Host/StatusActions.h"
#include "Scripting/ActiveScripting.h"
#include "Scripting/HostHooks.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class StatusActions : public testing::Test {
 protected:
  ~StatusActions() override { SetScriptHostHooks({}); }

  // What the action sends. The last line is "failed" where it has.
  template <class T>
  static std::vector<QString> Run(std::initializer_list<std::pair<QStringView, QString>> properties) {
    TTestList list;
    list.Variables->AddVariable({.Name = u"N"_s});
    list.Variables->SetVariableValue(u"N"_s, 7);
    const auto action = list.Add<T>();
    for (const auto& [name, value] : properties) Set(*action, name, value);
    const bool result = list.Run(*action);
    std::vector<QString> log = list.Context->GetLog();
    if (!result) log.push_back(u"failed"_s);
    return log;
  }
};

TEST_F(StatusActions, TellTheHostHowManyStepsToExpect) {
  using T = TKQSetEstimatedProgressTotalAction;
  EXPECT_THAT(Run<T>({}), IsEmpty());  // nobody asks for it

  std::vector<int> totals;
  SetScriptHostHooks({.SetEstimatedProgressTotalMethod = [&](int total) { totals.push_back(total); }});
  const struct {
    QString Total;
    std::vector<QString> Log;
  } cases[] = {
      {u"1%N%"_s, {u"Information: Set estimated progress total to 17"_s}},
      {u"0"_s, {u"Information: Set estimated progress total to 0"_s}},
      {u"-1"_s, {u"Error: The new progress total must be greater than zero"_s, u"failed"_s}},
      {u"%N% steps"_s, {u"Error: Unable to convert new progress to integer: 7 steps"_s, u"failed"_s}},
      {u"4294967297"_s, {u"Error: Unable to convert new progress to integer: 4294967297"_s, u"failed"_s}}};
  for (const auto& [total, log] : cases) EXPECT_EQ(Run<T>({{u"EstimatedProgressTotal", total}}), log);
  EXPECT_THAT(totals, ElementsAre(17, 0));
}

TEST_F(StatusActions, ShowATextInTheHost) {
  using T = TKQSetBuildStatusMessage;
  EXPECT_THAT(Run<T>({}), ElementsAre(u"singleton Build_Info Build_Status ''"_s));  // also without a hook

  using TShown = std::tuple<QString, bool, int, bool, bool>;
  std::vector<TShown> shown;
  SetScriptHostHooks({.SetBuildStatusMethodEx = [&](auto... status) { shown.emplace_back(status...); }});
  EXPECT_THAT(
      Run<T>({{u"StatusMessage", u"Step %N%"_s}, {u"SetColour", u"True"_s}, {u"TheColour", u"255"_s}}),
      ElementsAre(u"Information: Set status message to Step 7"_s,
                  u"singleton Build_Info Build_Status 'Step 7'"_s));
  Run<T>({{u"SetBold", u"True"_s}, {u"IsBold", u"True"_s}});
  Run<T>({{u"SetBold", u"True"_s}});
  EXPECT_EQ(Run<T>({{u"StatusMessage", u"%NONE%"_s}}).back(), u"failed"_s);
  EXPECT_THAT(shown, ElementsAre(TShown(u"Step 7"_s, true, 255, false, false),
                                 TShown({}, false, 0, true, true), TShown({}, false, 0, true, false)));
}

TEST_F(StatusActions, SendMetrics) {
  RegisterMetrics();
  const struct {
    QString Lines;
    std::vector<QString> Log;
  } cases[] = {
      {{}, {u"Warning: No Metrics to set!"_s}},
      {u"UnitTests|TestsFailed|%N%|0"_s, {u"metric Unit_Tests Tests_Failed 7"_s}},
      {u"MyOwn|FirstName|a \"b\", %N%"_s, {u"metric My_Own First_Name 'a \"b\", 7'"_s}},
      {u"Artifacts|URL|1|text|0"_s, {u"metric Artifacts URL '1'"_s}},
      {u"A|B|1|2\r\nA|C|2|1"_s, {u"metric A C '2'"_s}},
      {u"A|B|1|0\r\nA|C||1\r\nA|D|3|0"_s, {u"metric A B 1"_s, u"Error: Value is empty"_s, u"failed"_s}},
      {u"MyOwn|B|%N%x|0\r\nA|C|2|0"_s,
       {u"Error: Error Sending Metric : My_Own,B,%N%x"_s, u"Error: '7x' is not a valid integer value"_s,
        u"failed"_s}}};
  for (const auto& [lines, log] : cases) EXPECT_EQ(Run<TKQSetMetricsAction>({{u"MetricsList", lines}}), log);
}

TEST(MetricsRegistry, TellsHostsAndScriptsWhatThereIs) {
  using enum TKQMetricsValueType;
  using testing::FieldsAre;
  TKQMetricsRegistry& registry = KQMetricsRegistry();
  RegisterMetrics();
  registry.RegisterMetric(u"COMPILER"_s, u"Hints"_s, vtString);  // changes nothing
  EXPECT_THAT(registry.GetCategories(),
              ElementsAre(u"Build_Duration"_s, u"Compiler"_s, u"Help_Compilers"_s, u"Unit_Tests"_s,
                          u"Static_Analysis"_s, u"Variables"_s, u"Artifacts"_s, u"Build_Info"_s));
  EXPECT_THAT(registry.GetMetrics(u"Compiler"_s),
              ElementsAre(FieldsAre(u"Hints"_s, vtInteger), FieldsAre(u"Warnings"_s, vtInteger),
                          FieldsAre(u"Errors"_s, vtInteger), FieldsAre(u"Lines"_s, vtInteger)));
  EXPECT_THAT(registry.GetMetrics(u"Build_Duration"_s), ElementsAre(FieldsAre(u"BuildDuration"_s, vtString)));
  EXPECT_THAT(registry.GetMetrics(u"Variables"_s), IsEmpty());
  EXPECT_TRUE(registry.MetricExists(u"unit_tests"_s, u"TESTS_FAILED"_s));
  EXPECT_FALSE(registry.MetricExists(u"Compiler"_s, u"Tests_Failed"_s));
  EXPECT_FALSE(registry.MetricExists(u"None"_s, u"Hints"_s));

  TTarvoActiveScriptingEngine script(u"VBScript"_s);
  EXPECT_EQ(script.Evaluate(u"mcUnitTests & \" \" & mnTestsRunTime"_s).ToText(),
            u"Unit_Tests Tests_Run_Time"_s);
}

}  // namespace
}  // namespace Tarvo
