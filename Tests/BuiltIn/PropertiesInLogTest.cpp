#include "RunActions.h"
#include "Support.h"

namespace Tarvo {
namespace {

using testing::Contains;

TEST(LoggedProperties, ShowNoSecret) {
  const auto append = [](const QString& variable, const QString& value) {
    return ActionText(u"action.variable.append"_s, {u"variablename = "_s + variable, u"newvalue = "_s + value,
                                                    u"logactionproperties = true"_s});
  };
  const auto log = RunActions({{.Name = u"Q"_s, .Type = TVariableType::btPassword}, {.Name = u"T"_s}},
                              append(u"Q"_s, u"hidden"_s) + append(u"T"_s, u"shown"_s));
  EXPECT_THAT(log, Contains(u"  Information: NewValue = shown"_s));
  for (const QString& line : log) EXPECT_FALSE(line.contains(u"hidden"_s)) << line.toStdString();
  EXPECT_EQ(log.back(), u"The run has succeeded."_s);
}

}  // namespace
}  // namespace Tarvo
