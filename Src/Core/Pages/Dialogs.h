// Message boxes and pickers, for code that also runs where there is no desktop: scripts, property pages,
// action packages.
//
//   if (const auto dialogs = FindDialogs()) dialogs->ShowMessage({.Text = u"Done."_s}, stop);
//   const TFileBrowser keys = {.Filter = u"Keys (*.snk)|*.snk"_s};
//   if (const auto file = TUIFunctions::BrowseForFile(&action, FKeyFile, keys)) FKeyFile = *file;
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <stop_token>
#include <vector>

#include <QStringList>

#include "Utils/Text.h"

namespace Tarvo {

class IStringExpand;
class TFileSelectionList;
class TPropertyPage;

// Buttons and what message boxes are made of have the numbers that scripts know them by.
enum class TDialogButton { None, OK, Cancel, Abort, Retry, Ignore, Yes, No };
enum class TDialogButtons { OK, OKCancel, AbortRetryIgnore, YesNoCancel, YesNo, RetryCancel };
enum class TDialogIcon { None, Error, Question, Warning, Information };

std::span<const TDialogButton> ButtonsOf(TDialogButtons buttons);

struct TMessageBox {
  QString Text, Title;
  TDialogButtons Buttons = TDialogButtons::OK;
  TDialogIcon Icon = TDialogIcon::None;
  int Default = 0;  // the button that Enter presses, counted from 0

  // The style of scripts: mbYESNOCANCEL + mbICONQUESTION + mbDEFBUTTON2.
  static TMessageBox FromStyle(const QString& text, const QString& title, quint32 style);
  TDialogButton GetDefaultButton() const;
};

// One choice of a filter, which is written "Images (*.png;*.jpg)|*.png;*.jpg|All Files (*.*)|*.*", or as one
// mask.
struct TFileFilter {
  QString Description;
  QStringList Masks;  // "*" for all names
};
std::vector<TFileFilter> SplitFilter(const QString& filter);

struct TFileDialog {
  QString Title, Filter;
  QString Folder, FileName;  // where it begins; either may be empty
  bool IsSave = false;       // asks before it replaces a file
  bool MustExist = false;
  bool AllowMultiSelect = false;
};

struct TChosenFiles {
  std::vector<QString> Names;  // at least one, with the full path
  size_t FilterIndex = 0;      // of the choice of the filter
};

// What a text is that holds a list of paths, or of other items, and how it is edited.
enum class TKQPathEditOptions { poSelectDir, poSelectFile };
struct TPathList {
  QString Caption = u"Search path"_s;                 // of the dialog
  QString Title = u"Ordered List of Search Paths"_s;  // of the list
  QString FileSpec = u"*.*"_s;                        // of files to choose from; a mask or a filter
  QChar Separator = u';';
  TKQPathEditOptions Options = TKQPathEditOptions::poSelectDir;
  bool IsFreeText = false;  // the items are no paths, so there is nothing to browse for
  int HelpContext = 0;
};

// The dialogs of the desktop, which Src/Forms registers in the container. Any thread may open one; the main
// thread shows it, and goes on serving its queue meanwhile. A dialog whose token is stopped closes, and
// counts as cancelled.
class IDialogs {
 public:
  virtual ~IDialogs() = default;

  virtual TDialogButton ShowMessage(const TMessageBox& message, std::stop_token stop) = 0;  // None: stopped

  // None: cancelled.
  virtual std::optional<QString> AskText(const QString& title, const QString& prompt, const QString& text,
                                         std::stop_token stop) = 0;
  virtual std::optional<TChosenFiles> ChooseFiles(const TFileDialog& dialog, std::stop_token stop) = 0;
  virtual std::optional<QString> ChooseFolder(const QString& title, const QString& folder,
                                              std::stop_token stop) = 0;

  // Editors that property pages open, on the main thread.
  virtual bool EditPage(TPropertyPage& page) = 0;  // in a dialog of its own; False: cancelled
  virtual std::optional<QString> EditPath(const IStringExpand* expander, const QString& path,
                                          const TPathList& list) = 0;
  // False: cancelled, and nothing has changed. The flag is whether the user has looked at hidden files, too.
  virtual bool EditFileSelections(TFileSelectionList& selections, bool& showsHidden) = 0;
};

std::shared_ptr<IDialogs> FindDialogs();  // none in a program without a desktop

// What a file is chosen for.
struct TFileBrowser {
  QString Filter, Title = u"Select File"_s;
  QString DefaultExt;  // of a new name without extension; empty: that of the chosen filter
  bool IsSave = false;
  bool MustExist = false;
  bool AllowMultiSelect = false;  // the answer is one name for each line
};

// Choosing a file or folder where a text names one already. The text may have variables, which the expander,
// most often the action, replaces. The answer is none when the user cancels, and without a desktop.
class TUIFunctions {
 public:
  static std::optional<QString> BrowseForFile(const IStringExpand* expander, const QString& currentFileName,
                                              const TFileBrowser& browser, std::stop_token stop = {});
  static std::optional<QString> BrowseForDirectory(const IStringExpand* expander, const QString& currentDir,
                                                   const QString& title, std::stop_token stop = {});

  // For the small dialogs that a page opens: the other page edits no object, only values of its own.
  //
  //   TDefineAliasPage alias;
  //   alias.SetValue("Alias", text);
  //   if (TUIFunctions::EditPage(alias, page)) text = alias.GetText("Alias");
  static bool EditPage(TPropertyPage& page, const TPropertyPage& opener);
};

}  // namespace Tarvo
