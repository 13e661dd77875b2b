// The editor of search paths and other lists in one text.
#include <QApplication>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QTest>
#include <QToolButton>

#include "EveryPage.h"
#include "Forms/PathEditor.h"
#include "PreparedDialogs.h"
#include "Support.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;

class PathEditor : public testing::Test {
 protected:
  void Open(const QString& path, const TPathList& list = {}) {
    Editor = std::make_unique<TKQPathEdit>(nullptr, path, list, nullptr);
    Editor->show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(Editor.get()));
  }
  void Press(const QString& caption) const {
    for (QPushButton* const button : Editor->findChildren<QPushButton*>())
      if (button->text().remove(u'&') == caption) QTest::keyClick(button, Qt::Key_Space);
  }
  void Type(const QString& text) const {
    QTest::keyClick(Editor.get(), 'i', Qt::AltModifier);  // to the field
    QTest::keyClicks(QApplication::focusWidget(), text);
  }
  void Select(int row) const { Editor->findChild<QListWidget*>()->setCurrentRow(row); }

  std::unique_ptr<TKQPathEdit> Editor;
  TPreparedDialogs Dialogs;
};

TEST_F(PathEditor, LeavesAPathAsItWas) {
  for (const QString& path : {u"a;;b"_s, u";a"_s, u"a;b;"_s, u""_s}) {
    Open(path);
    EXPECT_EQ(Editor->GetPath(), path);
  }
}

TEST_F(PathEditor, EditsTheListByKeys) {
  Open(u"a;b;c"_s);
  Type(u"d"_s);
  Press(u"Add"_s);
  EXPECT_EQ(Editor->GetPath(), u"a;b;c;d"_s);
  Select(3);
  Press(u"Move Up"_s);
  EXPECT_EQ(Editor->GetPath(), u"a;b;d;c"_s);
  Press(u"Move Down"_s);
  Press(u"Delete"_s);
  EXPECT_EQ(Editor->GetPath(), u"a;b;c"_s);
  Type(u"c"_s);  // behind what the selected item has brought there
  Press(u"Replace"_s);
  EXPECT_EQ(Editor->GetPath(), u"a;b;cc"_s);
}

TEST_F(PathEditor, RefusesWhatIsThereAlready) {
  Open(u"C:\\Lib;/x/Lib"_s);
  Type(u"c:\\lib"_s);
  Press(u"Add"_s);
  EXPECT_THAT(Dialogs.Shown, ElementsAre(u"You can't add duplicate items"_s));
  Editor->findChild<QLineEdit*>()->clear();
  Type(u"/x/lib"_s);
  Press(u"Add"_s);
  EXPECT_EQ(Editor->GetPath(), u"C:\\Lib;/x/Lib;/x/lib"_s);
}

TEST_F(PathEditor, TakesWhatWasTypedLast) {
  Open(u"a;b"_s);
  Type(u"c"_s);
  Editor->accept();
  EXPECT_EQ(Editor->GetPath(), u"a;b;c"_s);
  Open(u"a;b"_s);
  Type(u"b"_s);
  Editor->accept();
  EXPECT_EQ(Editor->GetPath(), u"a;b"_s);
  Open(u"a"_s);
  Select(0);
  Type(u"b"_s);
  Press(u"Replace"_s);
  Press(u"Delete"_s);  // which leaves its text in the field
  Editor->accept();
  EXPECT_EQ(Editor->GetPath(), u""_s);
}

TEST_F(PathEditor, BrowsesForWhatTheListHolds) {
  Open({});
  Dialogs.Folders = {u"/lib"_s};
  Editor->findChild<QToolButton*>()->click();
  EXPECT_EQ(Editor->findChild<QLineEdit*>()->text(), u"/lib"_s);
  Open({}, {.FileSpec = u"*.ico"_s, .Options = TKQPathEditOptions::poSelectFile});
  Dialogs.Files = {u"/none/a"_s};
  Editor->findChild<QToolButton*>()->click();
  EXPECT_EQ(Editor->findChild<QLineEdit*>()->text(), u"/none/a.ico"_s);
  Open({}, {.IsFreeText = true});
  EXPECT_EQ(Editor->findChild<QToolButton*>(), nullptr);
}

TEST_F(PathEditor, ShowsAllOfItself) {
  DrawInAllSizes(u"path-editor"_s, [] {
    return std::make_unique<TKQPathEdit>(nullptr, u"/usr/lib;/usr/local/lib"_s, TPathList(), nullptr);
  });
}

}  // namespace
}  // namespace Tarvo
