// Message boxes as scripts describe them, and how a file is chosen.
#include <QFile>
#include <QTemporaryDir>

#include "Options/StringExpand.h"
#include "PreparedDialogs.h"
#include "Support.h"

namespace Tarvo {
namespace {

using testing::ElementsAre;

TEST(Dialogs, KnowTheStylesOfScripts) {
  using enum TDialogButton;
  const auto box = TMessageBox::FromStyle(u"Go on?"_s, u"Title"_s, 3 + 32 + 256);
  EXPECT_EQ(box.Icon, TDialogIcon::Question);
  EXPECT_THAT(ButtonsOf(box.Buttons), ElementsAre(Yes, No, Cancel));
  EXPECT_EQ(box.GetDefaultButton(), No);
  EXPECT_EQ(int(No), 7);
  EXPECT_EQ(TMessageBox::FromStyle({}, {}, 1 + 768).GetDefaultButton(), OK);  // there is no fourth button
  EXPECT_EQ(TMessageBox::FromStyle({}, {}, 0xFFFFF).Buttons, TDialogButtons::OK);
}

class BrowseForFile : public testing::Test {
 protected:
  QString Make(const QString& name) const {
    const QString path = Folder.filePath(name);
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    return path;
  }
  QString Choose(const QString& name, const TFileBrowser& browser, size_t filterIndex = 0) {
    Dialogs.Files = {Folder.filePath(name)};
    Dialogs.FilterIndex = filterIndex;
    return TUIFunctions::BrowseForFile(nullptr, {}, browser)
        .value_or(QString())
        .mid(Folder.path().size() + 1);
  }

  QTemporaryDir Folder;
  TPreparedDialogs Dialogs;
};

TEST_F(BrowseForFile, GivesNewNamesTheExtensionOfTheFilter) {
  const TFileBrowser texts{.Filter = u"Text Files (*.txt)|*.txt|Pages|*.html;*.htm|All Files (*.*)|*.*"_s};
  const TFileBrowser others{.Filter = u"All Files (*.*)|*.*"_s, .DefaultExt = u"*.log"_s};
  Make(u"Makefile"_s);
  EXPECT_EQ(Choose(u"report"_s, texts), u"report.txt"_s);
  EXPECT_EQ(Choose(u"report."_s, texts), u"report.txt"_s);
  EXPECT_EQ(Choose(u"report"_s, texts, 1), u"report.html"_s);
  EXPECT_EQ(Choose(u"report"_s, texts, 2), u"report"_s);
  EXPECT_EQ(Choose(u"report.md"_s, texts), u"report.md"_s);
  EXPECT_EQ(Choose(u"report"_s, others), u"report.log"_s);
  EXPECT_EQ(Choose(u"Makefile"_s, others), u"Makefile"_s);
  EXPECT_EQ(Choose(u"Makefile"_s, texts), u"Makefile"_s);
  EXPECT_EQ(Choose(u"nant"_s, {.Filter = u"NAnt (nant.exe)|nant.exe"_s}), u"nant.exe"_s);
}

TEST_F(BrowseForFile, AsksBeforeTheNameWithItsExtensionReplacesAFile) {
  Make(u"report.txt"_s);
  Dialogs.Buttons = {TDialogButton::No};
  EXPECT_EQ(Choose(u"report"_s, {.Filter = u"Text|*.txt"_s, .IsSave = true}), QString());
  EXPECT_THAT(Dialogs.Shown, ElementsAre(u"Select File"_s,
                                         Folder.filePath(u"report.txt"_s) +
                                             u" already exists.\nDo you want to replace it?"_s,
                                         u"Select File"_s));
  EXPECT_EQ(Dialogs.LastFileDialog.FileName, u"report.txt"_s);
}

TEST_F(BrowseForFile, BeginsAtTheFileThatIsNamedNow) {
  const QString documents = qEnvironmentVariable("TARVO_DOCUMENTS");
  const TOptionStringExpand expander;
  const auto begin = [&](const QString& text) {
    TUIFunctions::BrowseForFile(&expander, text, {});
    return std::pair(Dialogs.LastFileDialog.Folder, Dialogs.LastFileDialog.FileName);
  };
  EXPECT_EQ(begin(u"%TARVO_DOCUMENTS%"_s), std::pair(documents, QString()));
  EXPECT_EQ(begin(u"%TARVO_DOCUMENTS%\\new.txt"_s), std::pair(documents + u'/', u"new.txt"_s));
  EXPECT_EQ(begin(u"%NoSuchVariable%/new.txt"_s), std::pair(QString(), QString()));
}

TEST(Dialogs, AreNotThereWithoutADesktop) {
  EXPECT_EQ(FindDialogs(), nullptr);
  EXPECT_FALSE(TUIFunctions::BrowseForFile(nullptr, {}, {}));
}

}  // namespace
}  // namespace Tarvo
