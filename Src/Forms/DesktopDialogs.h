#pragma once

#include "Pages/Dialogs.h"

namespace Tarvo {

// The dialogs that the desktop has.
class TDesktopDialogs : public IDialogs {
 public:
  TDialogButton ShowMessage(const TMessageBox& message, std::stop_token stop) override;
  std::optional<QString> AskText(const QString& title, const QString& prompt, const QString& text,
                                 std::stop_token stop) override;
  std::optional<TChosenFiles> ChooseFiles(const TFileDialog& dialog, std::stop_token stop) override;
  std::optional<QString> ChooseFolder(const QString& title, const QString& folder,
                                      std::stop_token stop) override;
  bool EditPage(TPropertyPage& page) override;
  std::optional<QString> EditPath(const IStringExpand* expander, const QString& path,
                                  const TPathList& list) override;
  bool EditFileSelections(TFileSelectionList& selections, bool& showsHidden) override;
};

}  // namespace Tarvo
