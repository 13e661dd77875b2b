#include "Init/StartUp.h"
#include "Support.h"

namespace Tarvo {
namespace {

int Runs = 0;

TEST(StartUp, RaisesItsFirstErrorAgain) {
  static constexpr TStartUp::TRoutine routines[] = {
      [] { ++Runs; }, [] { throw EException(u"error "_s + QString::number(Runs)); }, [] { Runs = 100; }};
  Runs = 0;
  TStartUp startUp(routines);
  EXPECT_EQ(MessageOf([&] { startUp.Run(); }), u"error 1"_s);
  EXPECT_EQ(MessageOf([&] { startUp.Run(); }), u"error 1"_s);
  EXPECT_EQ(Runs, 1);
  EXPECT_FALSE(startUp.HasStarted());
}

TEST(StartUp, RunsOnce) {
  static constexpr TStartUp::TRoutine routines[] = {[] { Runs = 7; }, [] { ++Runs; }};
  TStartUp startUp(routines);
  startUp.Run();
  startUp.Run();
  EXPECT_EQ(Runs, 8);
}

}  // namespace
}  // namespace Tarvo
