// What pages do between reading and writing. How they look and are used is tested with the forms.
#include "Options/General.h"
#include "PageTools.h"
#include "Pages/PropertyPage.h"
#include "PreparedDialogs.h"
#include "ProjectObjects/FileSets/FileSet.h"
#include "ProjectObjects/List.h"
#include "Support.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;

class TToolAction : public TKQAction {
 public:
  static void Describe(TClass<TToolAction, TKQAction>& c) {
    c.Property("Assembly", &TToolAction::Assembly).Caption("Assembly file");
    c.Property("Language", &TToolAction::Language);
    c.Property("FileSet", &TToolAction::FileSet);
    c.Property("UseList", &TToolAction::UseList);
    c.Property("UsePath", &TToolAction::UsePath);
    c.Property("CountsUsers", &TToolAction::CountsUsers);
    c.Property("Scheme", &TToolAction::Scheme);
    c.Property("Lines", &TToolAction::Lines);
  }
  QString Assembly = u"a.dll"_s, Language = u"fr"_s, FileSet, Scheme;
  bool UseList = false, UsePath = true, CountsUsers = false;
  TStringList Lines = {u"x"_s, u"y"_s};

 protected:
  bool Execute() override { return true; }
};

class TBasePage : public TPropertyPage {
 public:
  TBasePage() : TPropertyPage("Tool") {
    Text("Assembly").Required("The assembly is required.");
    DropDown("Language").Choices({"de", "en"});
  }
};

class TToolPage : public TBasePage {
 public:
  TToolPage() {
    Value<TToolAction>(
        "Source", [](const TToolAction& tool) -> TVariant { return tool.UsePath   ? 2
                                                                   : tool.UseList ? 1
                                                                                  : 0; },
        [](TToolAction& tool, const TVariant& source) {
          tool.UseList = source == TVariant(1);
          tool.UsePath = source == TVariant(2);
        });
    Radio("Source", 0, "Name");
    Radio("Source", 1, "List");
    Radio("Source", 2, "Path");
    CheckBox("CountsUsers");
    Text("Scheme").EnabledWhen("CountsUsers");
    Demand([this] { return !IsChecked("CountsUsers") || !GetText("Scheme").isEmpty(); }, "No scheme.");
    DropDown("FileSet").Names(FileSetNames).OrNone();
    Lines("Lines");
  }

  const TPageControl& operator[](const char* name) const {
    for (const TPageControl& control : GetControls())
      if (control.GetData().Name == QLatin1StringView(name)) return control;
    throw EException(QString::fromLatin1(name));
  }
};

TEST(PropertyPage, WritesOnlyWhatHasChanged) {
  const auto tool = New<TToolAction>();
  TToolPage page;
  page.ReadActionData(*tool);
  EXPECT_EQ(page["Assembly"].GetData().Label, u"Assembly file"_s);
  page.Change(page["Scheme"], u"s"_s);
  // Meanwhile another page changes the same action.
  tool->Assembly = u"b.dll"_s;
  page.WriteActionData(*tool);
  EXPECT_EQ(tool->Scheme, u"s"_s);
  EXPECT_EQ(tool->Assembly, u"b.dll"_s);
  EXPECT_EQ(tool->Language, u"fr"_s);  // which the list does not offer
  EXPECT_THAT(tool->Lines, ElementsAre(u"x"_s, u"y"_s));
  page.Change(page["Lines"], u"x\r\nz"_s);
  page.WriteActionData(*tool);
  EXPECT_THAT(tool->Lines, ElementsAre(u"x"_s, u"z"_s));
}

TEST(PropertyPage, LetsOneChoiceStandForSeveralProperties) {
  const auto tool = New<TToolAction>();
  TToolPage page;
  page.ReadActionData(*tool);
  EXPECT_EQ(page.GetValue("Source"), TVariant(2));
  page.Change(page["Source"], 1);
  page.WriteActionData(*tool);
  EXPECT_TRUE(tool->UseList);
  EXPECT_FALSE(tool->UsePath);
}

TEST(PropertyPage, FollowsItsRules) {
  const auto tool = New<TToolAction>();
  TToolPage page;
  page.ReadActionData(*tool);
  EXPECT_FALSE(page["Scheme"].IsEnabled());
  EXPECT_TRUE(page.Validate());
  page.Change(page["CountsUsers"], true);
  EXPECT_TRUE(page["Scheme"].IsEnabled());
  TPreparedDialogs dialogs;
  EXPECT_FALSE(page.Validate());
  page.Change(page["Assembly"], QString());
  EXPECT_FALSE(page.Validate());
  EXPECT_THAT(dialogs.Shown, ElementsAre(u"No scheme."_s, u"The assembly is required."_s));
}

TEST(PropertyPage, OffersTheNamesOfTheProject) {
  const auto objects = std::make_shared<TKQProjectObjectList>();
  const auto fileSet = New<TKQFileSetObject>();
  fileSet->SetName(u"Sources"_s);
  objects->AddObject(fileSet);
  SetKQProjectObjectDesignServices(objects);
  TToolPage page;
  page.ReadActionData(*New<TToolAction>());
  SetKQProjectObjectDesignServices(nullptr);
  std::vector<QString> names;
  for (const auto& choice : page.GetChoices(page["FileSet"])) names.push_back(choice.Text);
  EXPECT_THAT(names, ElementsAre(QString(), u"Sources"_s));
}

TEST(PropertyPage, ReachesTheOtherPagesOfItsDialog) {
  class TFirstPage : public TPropertyPage {
   public:
    TFirstPage() : TPropertyPage("First") {
      CheckBox("UseList").OnChange([this] {
        for (TToolPage* const page : GetPages<TToolPage>()) page->SetValue("Scheme", u"told"_s);
      });
    }
  };
  RegisterPages<TToolAction, TFirstPage, TToolPage>();
  const TOpenPages pages(*New<TToolAction>());
  pages.Change(0, u"UseList", true);
  EXPECT_EQ(pages.GetPage(1).GetText("Scheme"), u"told"_s);
}

TEST(PropertyPage, NamesWhatItCannotEdit) {
  TToolPage page;
  EXPECT_EQ(MessageOf([&] { page.ReadOptions(*New<TKQValidateOptions>()); }),
            u"TKQValidateOptions has no property Assembly"_s);
}

TEST(PropertyPage, EditsOptions) {
  class TValidationPage : public TPropertyPage {
   public:
    TValidationPage() : TPropertyPage("Validation") { CheckBox("AutoValidation"); }
  } page;
  const auto options = New<TKQValidateOptions>();
  page.ReadOptions(*options);
  page.WriteOptions(*options);
  EXPECT_FALSE(options->IsModified());
  page.Change(page.GetControls().front(), false);
  page.WriteOptions(*options);
  EXPECT_FALSE(options->GetAutoValidation());
}

}  // namespace
}  // namespace Tarvo
