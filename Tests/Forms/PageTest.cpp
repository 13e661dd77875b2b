// Property pages as they are drawn and used. EveryPage.cpp tests what holds for all of them.
#include <QApplication>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QDoubleSpinBox>
#include <QHelpEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QTableWidget>
#include <QTest>
#include <QToolTip>

#include "EveryKindPage.h"
#include "Forms/DesktopDialogs.h"
#include "Forms/Pages/PageWidget.h"
#include "PageTools.h"
#include "PreparedDialogs.h"
#include "Support.h"
#include "UseDialog.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;

class TSamplePages : public testing::Environment {
  void SetUp() override {
    ActionService().RegisterAction<TSampleAction>(u"Tests"_s, {});
    RegisterPages<TSampleAction, TEveryKindPage>();
  }
};
const auto* const SamplePages = testing::AddGlobalTestEnvironment(new TSamplePages);

class Page : public testing::Test {
 protected:
  void Open() {
    Sample.ReadActionData(*Action);
    Widget = std::make_unique<TPageWidget>(Sample);
    Widget->show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(Widget.get()));
  }
  const TPageControl& Find(const QString& name) const { return FindControl(Sample, name); }
  template <class TField>
  TField& Get(const QString& name) const {
    return dynamic_cast<TField&>(*Widget->GetField(Find(name)));
  }
  // Presses Alt and the letter that the label shows.
  void PressKeyOf(const QString& label) const {
    for (const auto* found : Widget->findChildren<QLabel*>()) {
      const qsizetype key = found->text().indexOf(u'&');
      if (key < 0 || QString(found->text()).remove(u'&') != label) continue;
      return QTest::keyClick(Widget.get(), found->text()[key + 1].toLatin1(), Qt::AltModifier);
    }
    ADD_FAILURE() << label.toStdString();
  }

  std::shared_ptr<TSampleAction> Action = New<TSampleAction>();
  TEveryKindPage Sample;
  std::unique_ptr<TPageWidget> Widget;
  TPreparedDialogs Dialogs;
};

TEST_F(Page, LeadsToFieldsByTheKeysOfTheirLabels) {
  Open();
  for (const QString& name : {u"Folder"_s, u"Files"_s, u"Level"_s}) {
    PressKeyOf(Find(name).GetData().Label);
    EXPECT_EQ(QApplication::focusWidget(), Widget->GetField(Find(name))) << name.toStdString();
  }
}

TEST_F(Page, KeepsANameInSightThatIsNotOffered) {
  Action->FileSet = u"The files that only the other machine has"_s;
  Open();
  const auto& box = Get<QComboBox>(u"FileSet"_s);
  EXPECT_EQ(box.currentIndex(), -1);
  EXPECT_EQ(box.placeholderText(), Action->FileSet);
  EXPECT_GT(box.sizeHint().width(), box.fontMetrics().horizontalAdvance(Action->FileSet) + 10);  // the arrow
}

TEST_F(Page, ScrollsWithoutChangingWhatIsUnderTheMouse) {
  Open();
  auto& level = Get<QComboBox>(u"Level"_s);
  const auto turnWheel = [&] {
    QWheelEvent event({}, {}, {}, {0, -120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&level, &event);
    return level.currentIndex();
  };
  EXPECT_EQ(turnWheel(), 0);
  level.setFocus();
  EXPECT_EQ(turnWheel(), 1);
}

TEST_F(Page, ShowsNegativeNumbersInParentheses) {
  Action->Offset = -1234;
  Open();
  auto& offset = Get<QDoubleSpinBox>(u"Offset"_s);
  EXPECT_EQ(offset.text(), u'(' + QLocale().toString(1234) + u')');
  for (const auto& [typed, value] : {std::pair(u"(56)"_s, -56), {u"-7"_s, -7}, {u"1234"_s, 1234}}) {
    offset.selectAll();
    QTest::keyClicks(&offset, typed);
    EXPECT_EQ(Sample.GetValue("Offset").ToInteger(), value);
  }
}

TEST_F(Page, TakesTextsAsTheyAreTyped) {
  Open();
  auto& culture = Get<QComboBox>(u"Culture"_s);
  QTest::keyClicks(&culture, u"d"_s);  // the beginning of a proposal
  QTest::keyClick(&culture, Qt::Key_Return);
  EXPECT_EQ(Sample.GetText("Culture"), u"d"_s);
  EXPECT_EQ(culture.count(), 2);
}

TEST_F(Page, AddsEditsAndDeletesEntries) {
  Action->Rules = {u"a"_s, u"b"_s, u"c"_s};
  Open();
  auto& list = Get<QListWidget>(u"Rules"_s);
  const auto* const add = list.parentWidget()->findChild<QPushButton*>();
  EXPECT_FALSE(add->isEnabled());  // there are as many as there may be
  list.setFocus();
  list.setCurrentRow(0);
  Dialogs.Texts = {u"A"_s};
  QTest::keyClick(&list, Qt::Key_F2);
  EXPECT_EQ(Sample.GetText("Rules"), u"b\r\nc\r\nA\r\n"_s);
  Dialogs.Texts = {QString()};
  list.setCurrentRow(0);
  QTest::keyClick(&list, Qt::Key_F2);
  list.setCurrentRow(0);
  QTest::keyClick(&list, Qt::Key_Down, Qt::ShiftModifier);
  QTest::keyClick(&list, Qt::Key_Delete);
  EXPECT_EQ(Sample.GetText("Rules"), QString());
  EXPECT_TRUE(add->isEnabled());
}

TEST_F(Page, KeepsGridsWhole) {
  Action->Properties = {u"Name=x=y"_s, u"Alone"_s};
  Open();
  auto& grid = Get<QTableWidget>(u"Properties"_s);
  grid.item(0, 1)->setText(u"z"_s);
  EXPECT_EQ(Sample.GetText("Properties"), u"Name=z\r\nAlone\r\n"_s);
  grid.item(1, 0)->setText(u"NAME"_s);
  EXPECT_THAT(Dialogs.Shown, ElementsAre(u"\"NAME\" is in the list already."_s));
  EXPECT_EQ(Sample.GetText("Properties"), u"Name=z\r\n"_s);
}

TEST_F(Page, TakesOverACellThatIsStillBeingEdited) {
  Open();
  auto& grid = Get<QTableWidget>(u"Properties"_s);
  grid.setFocus();
  QTest::keyClick(&grid, Qt::Key_Down);
  QTest::keyClick(&grid, 'S');
  QTest::keyClicks(QApplication::focusWidget(), u"ize"_s);
  Sample.Change(Find(u"File"_s), u"out.xml"_s);
  EXPECT_TRUE(Sample.Validate());
  EXPECT_EQ(Sample.GetText("Properties"), u"Size=\r\n"_s);
}

TEST_F(Page, ShowsWhatIsMissing) {
  Open();
  Get<QListWidget>(u"Rules"_s).setFocus();
  EXPECT_FALSE(Sample.Validate());
  EXPECT_THAT(Dialogs.Shown, ElementsAre(u"The output file is required."_s));
  EXPECT_EQ(QApplication::focusWidget(), Widget->GetField(Find(u"File"_s)));
}

TEST_F(Page, ShowsTextsAsARunWillSeeThem) {
  Action->File = u"%NoSuchVariable%"_s;
  Open();
  auto& field = Get<QLineEdit>(u"File"_s);
  QHelpEvent event(QEvent::ToolTip, {}, field.mapToGlobal(QPoint()));
  QApplication::sendEvent(&field, &event);
  EXPECT_EQ(QToolTip::text(), MessageOf([&] { Action->ExpandExpression(Action->File, true); }));
}

// A small dialog that a page opens.
class TAliasPage : public TPropertyPage {
 public:
  TAliasPage() : TPropertyPage("Define Alias") {
    Value("Alias", QString());
    Value("Burner", u"A"_s);
    DropDown("Burner", "Available burners").Choices({"A", "B"});
    Text("Alias", "Alias").Required();
    Demand([this] { return GetText("Alias") != u"x"; }, "It is taken.");
  }
};

TEST_F(Page, OpensSmallDialogs) {
  Open();
  TAliasPage alias;
  alias.Open(Sample);
  WhenDialogOpens([&](QDialog& dialog) {
    const auto& ok = *dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
    EXPECT_FALSE(ok.isEnabled());
    for (const QString& text : {u"x"_s, u"y"_s}) {  // the first is refused
      QTest::keyClicks(dialog.findChild<QLineEdit*>(), text);
      QTest::keyClick(&dialog, Qt::Key_Return);
    }
  });
  EXPECT_TRUE(TDesktopDialogs().EditPage(alias));
  EXPECT_THAT(Dialogs.Shown, ElementsAre(u"It is taken."_s));
  EXPECT_EQ(alias.GetText("Alias"), u"xy"_s);
  EXPECT_EQ(alias.GetText("Burner"), u"A"_s);
  EXPECT_EQ(alias.GetExpander(), Action.get());
}

}  // namespace
}  // namespace Tarvo
