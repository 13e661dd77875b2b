#include "Serialization/Copy.h"
#include "Support.h"
#include "Utils/Objects/ClassInfo.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {
namespace {

class TOriginal : public TSerializableObject, public ICustomPropertyObject {
 public:
  static void Describe(TClass<TOriginal, TSerializableObject>& c) {
    c.Property("Text", &TOriginal::Text);
    c.Property("Secret", &TOriginal::Secret).Encrypted();
    c.Property("State", &TOriginal::State).NotStored();
    c.Property("Forced", &TOriginal::Forced).NotStored().Forced();
  }
  void GetChildren(const TSerializeChildProc& proc) const override {
    for (const auto& child : Children) proc(*child);
  }
  bool AddChildObject(const std::shared_ptr<TSerializableObject>& child) override {
    Children.push_back(child);
    return true;
  }
  void Loaded() override { IsLoaded = true; }
  void UpdateProperty(const QString& name, const QString& value) override { Extra = name + u'=' + value; }
  bool HasProperty(const QString&) const override { return true; }
  void WriteProperties(ICustomPropertyWriter& writer) const override {
    writer.WriteProperty(u"x"_s, TCustomPropType::ptString, u"1"_s);
  }

  QString Text = u"filled"_s, Secret, Extra;
  int State = 0, Forced = 0;
  bool IsLoaded = false;
  std::vector<std::shared_ptr<TSerializableObject>> Children;
};

class TSingleton : public TSerializableObject {
 public:
  explicit TSingleton(int) {}
};

TEST(Copy, HasWhatAFileWouldHave) {
  const auto original = New<TOriginal>(), child = New<TOriginal>(), root = New<TOriginal>();
  original->Text.clear();  // although a new object has one
  original->Secret = u"s"_s;
  original->State = original->Forced = 7;
  const TPropertyInfo* const secret = ClassOf<TOriginal>().FindProperty(u"Secret");
  child->SetUnreadableValue(*secret, u"?"_s);
  original->Children = {child, New<TSerializableObject>()};

  const auto isOriginal = [](const TSerializableObject& object) {
    return dynamic_cast<const TOriginal*>(&object) != nullptr;
  };
  const auto copy = std::static_pointer_cast<TOriginal>(CopyTRXMLObject(*original, root, isOriginal));
  EXPECT_EQ(copy->Text, QString());
  EXPECT_EQ(copy->Secret, u"s"_s);
  EXPECT_EQ(copy->State, 0);
  EXPECT_EQ(copy->Forced, 7);
  EXPECT_EQ(copy->Extra, u"x=1"_s);
  EXPECT_TRUE(copy->IsLoaded);
  EXPECT_EQ(copy->GetObjectID(), original->GetObjectID());
  ASSERT_EQ(copy->Children.size(), 1u);
  EXPECT_EQ(copy->Children[0]->GetUnreadableValue(*secret), u"?"_s);
  EXPECT_EQ(copy->Children[0]->GetRootObject(), root);

  original->Children = {New<TSingleton>(1)};
  EXPECT_EQ(MessageOf([&] { CopyTRXMLObject(*original, nullptr); }),
            u"Objects of the class TSingleton cannot be copied"_s);
}

}  // namespace
}  // namespace Tarvo
