#include "Forms/SelectFileOrDirectory.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>

#include "Forms/DialogParts.h"
#include "Forms/FolderBrowser.h"
#include "Forms/RunDialog.h"
#include "Pages/Dialogs.h"
#include "Utils/Path.h"

namespace Tarvo {

TKQSelectFileOrDirectory::TKQSelectFileOrDirectory(const QString& caption, const QString& selection,
                                                   const QString& fileFilter, QWidget* parent)
    : QDialog(parent), FBrowser(new TFolderBrowser(false)), FSelection(new QLineEdit(selection)) {
  setWindowTitle(caption);
  ResizeToText(*this, 100, 28);
  const auto layout = new QVBoxLayout(this);
  layout->addWidget(FBrowser, 1);
  const auto row = new QHBoxLayout;
  layout->addLayout(row);
  const auto label = new QLabel(u"&Selection :"_s);
  QFont bold = label->font();
  bold.setBold(true);
  label->setFont(bold);
  label->setBuddy(FSelection);
  row->addWidget(label);
  FSelection->setReadOnly(true);
  row->addWidget(FSelection, 1);
  layout->addWidget(NewDialogButtons(*this));

  const auto filters = SplitFilter(fileFilter);
  if (!filters.empty()) FBrowser->SetMasks(filters.front().Masks);
  const QString path = ToHostPath(selection);
  FBrowser->SetFolder(TPathUtils::DirectoryExists(path) ? path : ExtractFilePath(path));
  FBrowser->SetOnFolder([this] { FSelection->setText(FBrowser->GetFolder()); });
  FBrowser->SetOnFiles([this] {
    const auto files = FBrowser->GetSelectedFiles();
    if (!files.empty()) FSelection->setText(files.front());
  });
}

QString TKQSelectFileOrDirectory::GetSelection() const { return FSelection->text(); }

bool SelectFileOrDirectory(const QString& caption, QString& selection, const QString& fileFilter) {
  const QPointer dialog =
      new TKQSelectFileOrDirectory(caption, selection, fileFilter, QApplication::activeWindow());
  const bool isAccepted = RunDialog(dialog.data()) != 0;
  if (!dialog) return false;
  selection = dialog->GetSelection();
  delete dialog;
  return isAccepted;
}

}  // namespace Tarvo
