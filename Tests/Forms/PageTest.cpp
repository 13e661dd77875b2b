// Property pages as they are drawn and used.
#include "EveryKindPage.h"
#include "Forms/Pages/PageWidget.h"
#include "Support.h"

namespace Tarvo {
namespace {

class TSamplePages : public testing::Environment {
  void SetUp() override {
    ActionService().RegisterAction<TSampleAction>(u"Tests"_s, {});
    RegisterPages<TSampleAction, TEveryKindPage>();
  }
};
const auto* const SamplePages = testing::AddGlobalTestEnvironment(new TSamplePages);

}  // namespace
}  // namespace Tarvo
