#pragma once

#include <QDialog>

class QLineEdit;

namespace Tarvo {

class TFolderBrowser;

// Lets the user select one file or folder.
class TKQSelectFileOrDirectory : public QDialog {
 public:
  TKQSelectFileOrDirectory(const QString& caption, const QString& selection, const QString& fileFilter,
                           QWidget* parent);

  QString GetSelection() const;
  TFolderBrowser& GetBrowser() const { return *FBrowser; }

 private:
  TFolderBrowser* const FBrowser;
  QLineEdit* const FSelection;
};

// Shows the dialog. The selection is what was shown last, also when the user cancels and the answer is False.
bool SelectFileOrDirectory(const QString& caption, QString& selection, const QString& fileFilter);

}  // namespace Tarvo
