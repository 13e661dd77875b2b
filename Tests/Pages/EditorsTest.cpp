// Editors of the object inspector, and what is there without an IDE.
#include "BuiltIn/CommentAction.h"
#include "BuiltIn/PropertyEditors.h"
#include "Pages/DesignSupport.h"
#include "Pages/PropertyEditors.h"
#include "PreparedDialogs.h"
#include "Support.h"
#include "Utils/Objects/ClassTable.h"
#include "Variables/Namespace.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class TEditedAction : public TCommentAction {
 public:
  static void Describe(TClass<TEditedAction, TCommentAction>& c) {
    c.Property("OutputFile", &TEditedAction::OutputFile);
    c.Property("Folder", &TEditedAction::Folder);
    c.Property("Target", &TEditedAction::Target);
    c.Property("Page", &TEditedAction::Page);
    c.Property("Lines", &TEditedAction::Lines);
  }
  QString OutputFile, Folder, Target, Page = u"Options"_s;
  TStringList Lines = {u"a"_s};

  std::vector<std::shared_ptr<IVariable>> GetVariablesList(const TVariableFilter& filter) const override {
    return ListVariables(*Variables, filter);
  }
  std::shared_ptr<TVariableNamespace> Variables = New<TVariableNamespace>();
};
class TDescendant : public TEditedAction {};

class PropertyEditors : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    RegisterPropertyEditor<TEditedAction, TKQLogFileEdit>("OutputFile");
    RegisterPropertyEditor<TEditedAction, TSelectDirectoryEditor>("Folder");
    RegisterPropertyEditor<TEditedAction, TVariablesListPropertyEditor>("Target");
    RegisterPropertyEditor<TEditedAction, TShowActionPropertiesEditor>("Page");
  }
  std::shared_ptr<IPropertyEditor> Open(const QString& property) const {
    return NewPropertyEditor(Action, *Action->GetClass().FindProperty(property));
  }

  TPreparedDialogs Dialogs;
  std::shared_ptr<TDescendant> Action = New<TDescendant>();
};

TEST_F(PropertyEditors, ChooseFilesAndFolders) {
  Dialogs.Files = {u"/none/my"_s};
  Open(u"OutputFile"_s)->Edit();
  EXPECT_EQ(Action->OutputFile, u"/none/my.html"_s);
  EXPECT_TRUE(Dialogs.LastFileDialog.IsSave);
  Open(u"OutputFile"_s)->Edit();  // cancelled
  EXPECT_EQ(Action->OutputFile, u"/none/my.html"_s);
  Dialogs.Folders = {u"/none"_s};
  Open(u"Folder"_s)->Edit();
  EXPECT_EQ(Action->Folder, u"/none"_s);
  EXPECT_THAT(Dialogs.Shown,
              ElementsAre(u"Select Output File"_s, u"Select Output File"_s, u"Select Directory"_s));
}

TEST_F(PropertyEditors, OfferVariables) {
  const auto editor = Open(u"Target"_s);
  editor->SetValue(u"nothing"_s);
  EXPECT_EQ(Action->Target, QString());
  Action->Variables->AddVariable(TVariableDefinition{.Name = u"First"_s});
  Action->Variables->AddVariable(TVariableDefinition{.Name = u"Second"_s});
  EXPECT_THAT(editor->GetValues(), ElementsAre(u"First"_s, u"Second"_s));
  editor->SetValue(u"second"_s);
  EXPECT_EQ(Action->Target, u"Second"_s);
  editor->SetValue(u"nothing"_s);
  EXPECT_EQ(Action->Target, u"First"_s);
}

TEST_F(PropertyEditors, ShowNoTextForLists) {
  EXPECT_EQ(Open(u"Lines"_s)->GetValue(), QString());
  EXPECT_EQ(Open(u"Enabled"_s)->GetValue(), u"True"_s);
}

TEST_F(PropertyEditors, OpenThePropertyDialog) {
  QString page;
  const auto editor = Open(u"Page"_s);
  editor->Edit();  // there is no IDE
  SetKQShowActionPropertiesMethod([&page](const QString& shown) { page = shown; });
  editor->SetValue(u"other"_s);
  editor->Edit();
  SetKQShowActionPropertiesMethod(nullptr);
  EXPECT_EQ(page, u"Options"_s);
}

TEST(DesignSupport, DoesNothingWithoutAnIDE) {
  QString text = u"x"_s;
  EXPECT_FALSE(EditTextField(text, {}, nullptr));
  EXPECT_EQ(&TCoreWizardService::GetActionClass(u"Delay"_s), &ClassOf<TObject>());
  EXPECT_FALSE(TCoreWizardService::InsertActionsInCurrentList({New<TCommentAction>()}));
  EXPECT_THAT(TCoreWizardService::GetActionsOfType(ClassOf<TCommentAction>()), IsEmpty());
}

}  // namespace
}  // namespace Tarvo
