// Check lists, the choice of a file or folder, lists of files, and the key for the editor of variables.
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <QToolButton>

#include "EveryPage.h"
#include "Forms/CheckListForm.h"
#include "Forms/FolderBrowser.h"
#include "Forms/Pages/PageWidget.h"
#include "Forms/SelectFileOrDirectory.h"
#include "Forms/VariableEditor.h"
#include "Pages/FileLists.h"
#include "PreparedDialogs.h"
#include "Support.h"
#include "UseDialog.h"
#include "Utils/ReplaceFile.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

void Press(const QWidget& window, const QString& caption) {
  for (QPushButton* const button : window.findChildren<QPushButton*>())
    if (button->text().remove(u'&') == caption) return QTest::keyClick(button, Qt::Key_Space);
  ADD_FAILURE() << caption.toStdString();
}

TEST(CheckList, AnswersWhatDiffersFromTheDefaults) {
  const TStringList defaults = {u"a=A|1"_s, u"b=B|0"_s};
  TStringList changes = {u"b=1"_s, u"c=1"_s};
  const auto use = [&](std::initializer_list<QString> buttons) {
    WhenDialogOpens([=](QDialog& dialog) {
      for (const QString& button : buttons) Press(dialog, button);
    });
    return DisplayCheckListForm(nullptr, u"Checks"_s, 0, defaults, changes);
  };
  EXPECT_TRUE(use({u"OK"_s}));
  EXPECT_THAT(changes, ElementsAre(u"b=1"_s));
  changes = {u"a=maybe"_s, u"b=true"_s};
  EXPECT_FALSE(use({u"Defaults"_s, u"Cancel"_s}));
  EXPECT_EQ(changes.size(), 2u);
  EXPECT_TRUE(use({u"OK"_s}));
  EXPECT_THAT(changes, ElementsAre(u"a=0"_s, u"b=1"_s));
  EXPECT_TRUE(use({u"Defaults"_s, u"OK"_s}));
  EXPECT_THAT(changes, IsEmpty());
  EXPECT_THAT(TKQCheckListDialog({}, 0, defaults, {u"a=0"_s}, nullptr).GetList(),
              ElementsAre(u"a=A|0"_s, u"b=B|0"_s));
}

TEST(FileOrDirectory, IsAnsweredWithItsFullPath) {
  QTemporaryDir folder;
  for (const QString& name : {u"a.txt"_s, u"b.log"_s}) ReplaceFile(folder.filePath(name), {});
  QString selection = folder.filePath(u"old.txt"_s);
  WhenDialogOpens([&](QDialog& dialog) {
    auto& list = *dynamic_cast<TKQSelectFileOrDirectory&>(dialog).GetBrowser().findChild<QListView*>();
    EXPECT_TRUE(QTest::qWaitFor([&] { return list.model()->rowCount(list.rootIndex()) == 1; }));
    EXPECT_TRUE(QTest::qWaitForWindowActive(&dialog));
    list.setFocus();
    QTest::keyClick(&list, Qt::Key_Space);
    Press(dialog, u"Cancel"_s);
  });
  EXPECT_FALSE(SelectFileOrDirectory(u"Select"_s, selection, u"*.TXT"_s));
  EXPECT_EQ(selection, folder.filePath(u"a.txt"_s));
}

TEST(FileLists, TakeSeveralNamesAtATime) {
  TPreparedDialogs dialogs;
  TFileListEditor editor;
  TPageWidget widget(editor);
  const auto buttons = widget.findChildren<QToolButton*>();
  dialogs.Files = {u"/a, b.txt"_s};
  buttons[0]->click();
  EXPECT_EQ(editor.GetText("NewFiles"), u"\"/a, b.txt\""_s);
  buttons[1]->click();
  dialogs.Files = {u"/c d\r\n/e"_s};
  buttons[0]->click();
  buttons[1]->click();
  EXPECT_EQ(editor.GetText("Files"), u"/a, b.txt\r\n/c d\r\n/e\r\n"_s);
  EXPECT_EQ(editor.GetText("NewFiles"), QString());
}

TEST(FilesAndFolders, AreListedOnce) {
  TPreparedDialogs dialogs;
  TFilesAndDirListFrame page;
  TPageWidget widget(page);
  const auto add = [&](const QString& entry) {
    for (QAction* const action : widget.findChild<QMenu*>()->actions())
      if (action->text() == entry) action->trigger();
  };
  dialogs.Folders = {u"/x"_s, u"/x"_s};
  add(u"Folder..."_s);
  add(u"Folder..."_s);
  dialogs.Texts = {u"*.o"_s};
  add(u"Other..."_s);
  EXPECT_EQ(page.GetText("Files"), u"/x/*.*\r\n*.o\r\n"_s);
  EXPECT_THAT(dialogs.Shown, ElementsAre(u"Select a folder"_s, u"Select a folder"_s, u"Other Filespec"_s));
}

TEST(VariableEditor, IsOpenedByItsKey) {
  class TField : public QLineEdit {
   public:
    int Count = 0;

   private:
    void keyReleaseEvent(QKeyEvent* event) override { Count += event->key() == Qt::Key_F4; }
  } field;
  field.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&field));
  ShowVariableEditor();
  QApplication::processEvents();
  EXPECT_EQ(field.Count, 1);
}

TEST(SmallForms, ShowAllOfThemselves) {
  DrawInAllSizes(u"check-list"_s, [] {
    return std::make_unique<TKQCheckListDialog>(u"Checks"_s, 0, TStringList{u"a=First|1"_s, u"b=Second|0"_s},
                                                TStringList(), nullptr);
  });
  DrawInAllSizes(u"file-or-folder"_s, [] {
    return std::make_unique<TKQSelectFileOrDirectory>(u"Select"_s, SourceFolder(), u"*.*"_s, nullptr);
  });
  TFileListEditor editor;
  DrawInAllSizes(u"file-list"_s, [&] { return std::make_unique<TPageWidget>(editor); });
  TFilesAndDirListFrame frame;
  DrawInAllSizes(u"files-and-folders"_s, [&] { return std::make_unique<TPageWidget>(frame); });
}

}  // namespace
}  // namespace Tarvo
