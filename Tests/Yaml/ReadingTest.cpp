#include "Support.h"
#include "Yaml/YAML.h"
namespace Tarvo::Yaml {
namespace {
TEST(Yaml, First) {
  const auto doc = TYAML::LoadFromString(u"base: &b {x: 1, y: true}\nuse:\n  <<: *b\n  x: 2\n"_s);
  doc->GetOptions().SetPrettyPrint(false);
  EXPECT_EQ(TYAML::WriteToJSONString(*doc),
            u"{\"base\":{\"x\":1,\"y\":true},\"use\":{\"x\":2,\"y\":true}}"_s);
}
}  // namespace
}  // namespace Tarvo::Yaml
