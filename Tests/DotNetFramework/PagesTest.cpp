#include "Actions/TestContext.h"
#include "Options/CLR.h"
#include "PageTools.h"
#include "PlugIns/DotNetFramework/BasePages.h"
#include "PlugIns/DotNetFramework/Compilers/CompilerEditors.h"
#include "PlugIns/DotNetFramework/Compilers/ProjectCompilerActions.h"
#include "PlugIns/DotNetFramework/NGenActions.h"
#include "PlugIns/DotNetFramework/RegAsmAction.h"
#include "PlugIns/DotNetFramework/StrongNameActions.h"
#include "PreparedDialogs.h"
#include "Tools.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class DotNetPages : public TDotNetTest {
 protected:
  void SetUp() override { StandIn(u"sn.exe"_s); }
  void TearDown() override {
    CLROptions()->SetHostedFrameworkVersion(FHosted);
    TDotNetTest::TearDown();
  }

  static std::vector<QString> GetLabels(const TPropertyPage& page) {
    std::vector<QString> labels;
    for (const TPageControl& control : page.GetControls())
      if (control.IsVisible()) labels.push_back(control.GetData().Label);
    return labels;
  }

 private:
  const QString FHosted = CLROptions()->GetHostedFrameworkVersion();
};

TEST_F(DotNetPages, OfferTheVersionsOfTheTool) {
  TDotNetToolGenericVersionFrame page;
  const auto regAsm = New<TKQRegasmAction>();
  page.ReadActionData(*regAsm);
  EXPECT_EQ(page.PageName(), u"Framework Version"_s);
  EXPECT_THAT(GetLabels(page), ElementsAre(u"Framework Version"_s, u"Use default Framework version (v4.0)"_s,
                                           u"Use"_s, u""_s, u"Use 64-bit tools"_s));

  CLROptions()->SetHostedFrameworkVersion(u"v1.1"_s);
  const auto nGen = New<TKQNGen20UpdateAction>();
  page.ReadActionData(*nGen);
  EXPECT_EQ(page.GetControls()[1].GetData().Label, u"Use default Framework version (No SDKs were found)"_s);
  EXPECT_TRUE(page.IsChecked("OverrideSDKDefault"));
  EXPECT_EQ(page.GetText("SDKVersion"), u"v2.0"_s);

  const auto signing = New<TSNVerifyAssembly>();
  page.ReadActionData(*signing);
  EXPECT_EQ(page.PageName(), u"SDK Version"_s);
  EXPECT_EQ(page.GetControls()[1].GetData().Label, u"Use default SDK version (v4.0)"_s);
}

// The action was made when there was another default.
TEST_F(DotNetPages, KeepTheVersionThatTheyHaveShown) {
  CLROptions()->SetHostedFrameworkVersion(u"v1.1"_s);
  const auto action = New<TKQRegasmAction>();
  EXPECT_EQ(action->GetSDKVersion(), u"v1.0"_s);
  TVariant useDefault = false;
  action->Put(u"OverrideSDKDefault", {&useDefault, 1});
  action->SetSDKVersion(u"v3.5"_s);
  CLROptions()->SetHostedFrameworkVersion(u"v4.0"_s);

  TDotNetToolGenericVersionFrame page;
  page.ReadActionData(*action);
  page.SetValue("OverrideSDKDefault", true);
  page.WriteActionData(*action);
  CLROptions()->SetHostedFrameworkVersion(u"v1.1"_s);
  EXPECT_EQ(action->GetSDKVersion(), u"v4.0"_s);
}

// Two radio buttons and two check boxes are one mode.
TEST_F(DotNetPages, MakeOneModeOfSeveralChoices) {
  using enum TRegAsmMode;
  const struct {
    TRegAsmMode Mode;
    bool UnregisterTlb;
    QStringView Choice;
    TRegAsmMode NewMode;
  } cases[] = {{asmRegister, true, u"WritesRegFile", asmGenerateRegFile},
               {asmGenerateRegFile, false, u"HasTypeLibrary", asmGenAndRegTLB},
               {asmGenAndRegTLB, false, u"Unregister", asmUnregister}};
  for (const auto& [mode, unregisterTlb, choice, newMode] : cases) {
    const auto action = New<TKQRegasmAction>();
    action->SetRegAsmMode(mode);
    action->SetUnregisterTlb(unregisterTlb);
    const TOpenPages pages(*action);
    pages.GetPage(0).WriteActionData(*action);
    EXPECT_EQ(action->GetRegAsmMode(), mode);
    EXPECT_EQ(action->GetUnregisterTlb(), unregisterTlb);
    pages.Change(0, choice, true);
    pages.GetPage(0).WriteActionData(*action);
    EXPECT_EQ(action->GetRegAsmMode(), newMode) << choice.toString().toStdString();
  }
}

TEST_F(DotNetPages, EditResourcesAndCodePagesOfCompilers) {
  const TPropertyPage page("");
  TPreparedDialogs dialogs;
  EXPECT_EQ(EditResourceList()(page, u"a"_s), std::nullopt);
  dialogs.Page = [](TPropertyPage& form) {
    EXPECT_THAT(TStringList::FromText(form.GetText("Resources")),
                ElementsAre(u"a.resources"_s, u"b.resources=Id"_s));
    form.SetValue("Resources", form.GetText("Resources") + u"\r\nc="_s);
    return true;
  };
  EXPECT_EQ(EditResourceList()(page, u"a.resources,b.resources=Id"_s), u"a.resources,b.resources=Id,c"_s);

  dialogs.Page = [](TPropertyPage& form) {
    EXPECT_EQ(form.GetText("CodePage"), u"1252 - ANSI - Latin I"_s);
    return true;
  };
  EXPECT_EQ(ChooseCodePage()(page, u"1252"_s), u"1252"_s);
  dialogs.Page = [](TPropertyPage& form) { return form.Validate(); };
  EXPECT_EQ(ChooseCodePage()(page, u"none"_s), std::nullopt);
  EXPECT_THAT(dialogs.Shown, ElementsAre(u"Please select a code page."_s));
}

// A name with variables stays, though the project has no such configuration.
TEST_F(DotNetPages, OfferTheConfigurationsOfTheProject) {
  Write(u"a.csproj"_s,
        "<VisualStudioProject><CSHARP><Build><Settings><Config Name='Debug'/><Config Name='R&D'/></Settings>"
        "</Build></CSHARP></VisualStudioProject>");
  TTestList list;
  const auto action = list.Add<TKQCSProjCompilerAction>();
  action->ConfigName = u"%CONFIG%"_s;
  const TOpenPages pages(*action);
  EXPECT_THAT(pages.GetChoices(0, u"ConfigName"), IsEmpty());
  pages.Change(0, u"ProjectFile", File(u"a.csproj"_s));
  EXPECT_THAT(pages.GetChoices(0, u"ConfigName"), ElementsAre(u"Debug"_s, u"R&D"_s));
  pages.GetPage(0).WriteActionData(*action);
  EXPECT_EQ(action->ProjectFile, File(u"a.csproj"_s));
  EXPECT_EQ(action->ConfigName, u"%CONFIG%"_s);
}

}  // namespace
}  // namespace Tarvo
