// The registry of action types.
#include "Actions/Service.h"
#include "Actions/TestContext.h"
#include "BuiltIn/DelayAction.h"
#include "Utils/Constants.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;

class TFirstAction : public TTestAction {
 public:
  static void Describe(TClass<TFirstAction, TTestAction>& c) {
    c.StoredAs("action.test.first").Title("Same");
  }
};
class TSecondAction : public TTestAction {
 public:
  static void Describe(TClass<TSecondAction, TTestAction>& c) {
    c.StoredAs("action.test.second").Title("Same");
  }
};

class TTestNotifier : public IActionRegistrationNotifier {
 public:
  QString Calls;
  void BeginCustomActionUpdate() override { Calls += u'{'; }
  void BeginUpdate() override { Calls += u'['; }
  void ActionRegistered(const TKQActionTypeData& type) override { Calls += u'+' + type.Name; }
  void ActionUnregistered(const QString& id) override { Calls += u'-' + id; }
  void EndUpdate() override { Calls += u']'; }
  void EndCustomActionUpdate() override { Calls += u'}'; }
};

TCustomActionRegoRec MakeType(const QString& id, const QByteArray& bitmap = {}) {
  return {.Name = u"Same"_s,
          .Category = u"custom"_s,
          .Package = u"Tools.pkg"_s,
          .ActionClass = &ClassOf<TFirstAction>(),
          .Bitmap = bitmap,
          .CustomActionID = id,
          .SerializeAs = u"action.custom."_s + id};
}

std::vector<QString> DescribeCategories(const TCoreActionService& service) {
  std::vector<QString> result;
  for (const TBuildActionCategory& category : service.GetCategories()) {
    QString text = category.Name + u':';
    for (const TActionType& type : category.Actions)
      text += u' ' + (type->ActionTypeID.isEmpty() ? type->ActionClass->GetName() : type->ActionTypeID);
    result.push_back(text);
  }
  return result;
}

TEST(ActionService, KeepsTheFirstRegistration) {
  TCoreActionService service;
  service.RegisterAction<TSecondAction>(u"flow"_s, {});
  service.SetCurrentPackage(u"Plugin.bpl"_s);
  service.RegisterAction<TFirstAction>(u"Flow Control"_s, {}, u"words"_s);
  service.RegisterAction<TFirstAction>(u"flow"_s, {});
  service.RegisterCustomAction(MakeType(u"{X}"_s));
  service.RegisterCustomAction(MakeType({}));
  EXPECT_THAT(DescribeCategories(service),
              ElementsAre(u"Flow Control: TFirstAction"_s, u"custom: {X}"_s, u"flow: TSecondAction"_s));
  EXPECT_EQ(service.FindTypeByKey(u"tfirstaction"_s)->Package, u"Plugin.bpl"_s);
  EXPECT_EQ(TSerializationRegistry::FindClass(u"action.custom.{x}"_s).ClassType, &ClassOf<TFirstAction>());

  // The name leads to the last type that bears it, also when that changes.
  EXPECT_EQ(service.FindTypeByName(u"SAME"_s)->ActionTypeID, u"{X}"_s);
  service.UnregisterCustomAction(u"{x}"_s);
  EXPECT_EQ(service.FindTypeByName(u"SAME"_s)->ActionClass, &ClassOf<TFirstAction>());
  service.UnregisterCustomAction(u"TFirstAction"_s);  // no type of a package
  EXPECT_NE(service.FindTypeByKey(u"TFirstAction"_s), nullptr);
  EXPECT_EQ(service.FindTypeByKey(u"{X}"_s), nullptr);

  TCustomActionRegoRec nameless = MakeType(u"{Y}"_s);
  nameless.SerializeAs.clear();
  EXPECT_EQ(MessageOf([&] { service.RegisterCustomAction(nameless); }),
            u"Action [Same] had no serialize as value"_s);
}

TEST(ActionService, TellsItsNotifiers) {
  TCoreActionService service;
  service.RegisterAction<TFirstAction>(u"a"_s, {});
  const auto notifier = std::make_shared<TTestNotifier>();
  service.AddNotifier(notifier, true);
  service.BeginCustomActionUpdate();
  service.UnregisterCustomAction(u"1"_s);
  service.RegisterCustomAction(MakeType(u"1"_s));
  service.EndCustomActionUpdate();
  service.RemoveNotifier(notifier);
  service.RegisterAction<TSecondAction>(u"a"_s, {});
  EXPECT_EQ(notifier->Calls, u"[+Same]{[-1][+Same]}"_s);
}

TEST(ActionService, SurvivesItsNotifiers) {
  struct TFaultyNotifier : TTestNotifier {
    void BeginUpdate() override { throw EException(u"not ready"_s); }
    void ActionRegistered(const TKQActionTypeData&) override { throw EException(u"no place"_s); }
    void EndUpdate() override { throw EException(u"not begun"_s); }
  };
  TCoreActionService service;
  service.AddNotifier(std::make_shared<TFaultyNotifier>(), false);
  const auto notifier = std::make_shared<TTestNotifier>();
  service.AddNotifier(notifier, false);
  service.RegisterCustomAction(MakeType(u"1"_s));
  service.UnregisterCustomAction(u"1"_s);
  EXPECT_EQ(notifier->Calls, u"[+Same][-1]"_s);
  EXPECT_EQ(service.FindTypeByKey(u"1"_s), nullptr);
}

TEST(ActionService, ReusesThePlacesOfPictures) {
  QByteArray bitmap("BM");
  bitmap.resize(54);
  std::fill(bitmap.begin() + 2, bitmap.end(), '\0');
  bitmap[18] = bitmap[22] = 16;
  TCoreActionService service;
  service.RegisterCustomAction(MakeType(u"1"_s, bitmap));
  service.RegisterCustomAction(MakeType(u"2"_s, bitmap));
  EXPECT_EQ(service.FindTypeByKey(u"2"_s)->ImageIndex, service.FindTypeByKey(u"1"_s)->ImageIndex + 1);
  const int first = service.FindTypeByKey(u"1"_s)->ImageIndex;
  service.UnregisterCustomAction(u"1"_s);
  service.RegisterCustomAction(MakeType(u"3"_s));
  service.RegisterCustomAction(MakeType(u"4"_s, bitmap));
  EXPECT_EQ(service.FindTypeByKey(u"3"_s)->ImageIndex, -1);
  EXPECT_EQ(service.FindTypeByKey(u"4"_s)->ImageIndex, first);
  bitmap[18] = 24;
  service.RegisterCustomAction(MakeType(u"5"_s, bitmap));
  EXPECT_EQ(service.FindTypeByKey(u"5"_s)->ImageIndex, -1);
}

TEST(ActionService, HasPicturesForTheIDE) {
  SetIsIDE();
  TCoreActionService service;
  service.RegisterAction<TKQDelayAction>(u"Flow Control"_s, u"DELAYACTION"_s);
  service.RegisterAction<TFirstAction>(u"Flow Control"_s, u"Nothing"_s);
  const std::vector<QByteArray> images = service.GetImageList();
  ASSERT_EQ(images.size(), 16u);
  EXPECT_EQ(service.FindTypeByName(u"Delay"_s)->ImageIndex, 15);
  EXPECT_EQ(service.FindTypeByName(u"Same"_s)->ImageIndex, -1);
  for (const QByteArray& image : images) EXPECT_TRUE(image.startsWith("\x89PNG"));
}

TEST(ActionService, KnowsTheTypesOfTheCore) {
  const TActionType type = ActionService().FindTypeByName(u"delay"_s);
  ASSERT_NE(type, nullptr);
  EXPECT_EQ(type->Category, u"Flow Control"_s);
  EXPECT_EQ(type->Keywords, u"Wait Pause Sleep"_s);
  EXPECT_EQ(New<TKQDelayAction>()->GetActionPackage(), u"Core"_s);
  EXPECT_EQ(TSerializationRegistry::FindClass(u"action.delay"_s).ClassType, &ClassOf<TKQDelayAction>());
}

}  // namespace
}  // namespace Tarvo
