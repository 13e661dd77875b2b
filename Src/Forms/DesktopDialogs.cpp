#include "Forms/DesktopDialogs.h"

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QInputDialog>
#include <QLabel>
#include <QMessageBox>
#include <QPushButton>
#include <QRegularExpression>
#include <QVBoxLayout>

#include "Forms/DialogParts.h"
#include "Forms/FileSelectionsForm.h"
#include "Forms/Handlers.h"
#include "Forms/Pages/PageWidget.h"
#include "Forms/PathEditor.h"
#include "Forms/RunDialog.h"

namespace Tarvo {

namespace {

QString TitleOr(const QString& title) {
  return title.isEmpty() ? QApplication::applicationDisplayName() : title;
}

struct TButton {
  TDialogButton Button;
  QMessageBox::StandardButton Standard;
};
constexpr TButton Buttons[] = {
    {TDialogButton::OK, QMessageBox::Ok},         {TDialogButton::Cancel, QMessageBox::Cancel},
    {TDialogButton::Abort, QMessageBox::Abort},   {TDialogButton::Retry, QMessageBox::Retry},
    {TDialogButton::Ignore, QMessageBox::Ignore}, {TDialogButton::Yes, QMessageBox::Yes},
    {TDialogButton::No, QMessageBox::No}};

constexpr QMessageBox::Icon Icons[] = {QMessageBox::NoIcon, QMessageBox::Critical, QMessageBox::Question,
                                       QMessageBox::Warning, QMessageBox::Information};

QMessageBox* NewMessageBox(const TMessageBox& message, QWidget* parent) {
  const auto box =
      new QMessageBox(Icons[int(message.Icon)], TitleOr(message.Title), message.Text, {}, parent);
  box->setTextFormat(Qt::PlainText);
  for (const TDialogButton wanted : ButtonsOf(message.Buttons)) {
    const auto standard = std::ranges::find(Buttons, wanted, &TButton::Button)->Standard;
    box->addButton(standard);
    if (wanted == message.GetDefaultButton()) box->setDefaultButton(standard);
  }
  return box;
}

// Qt wants the masks behind the description, where most descriptions have them already.
QString ToNameFilter(const TFileFilter& filter) {
  static const QRegularExpression masksAtEnd(u" *\\([^()]*[.*][^()]*\\)$"_s);
  return QString(filter.Description).remove(masksAtEnd) + u" ("_s + filter.Masks.join(u' ') + u')';
}

QFileDialog* NewFileDialog(const TFileDialog& request, QWidget* parent) {
  const auto dialog = new QFileDialog(parent, TitleOr(request.Title), request.Folder);
  dialog->setAcceptMode(request.IsSave ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
  dialog->setFileMode(request.AllowMultiSelect ? QFileDialog::ExistingFiles
                      : request.MustExist      ? QFileDialog::ExistingFile
                                               : QFileDialog::AnyFile);
  QStringList filters;
  for (const TFileFilter& filter : SplitFilter(request.Filter)) filters.push_back(ToNameFilter(filter));
  if (!filters.empty()) dialog->setNameFilters(filters);
  if (!request.FileName.isEmpty()) dialog->selectFile(request.FileName);
  return dialog;
}

}  // namespace

TDialogButton TDesktopDialogs::ShowMessage(const TMessageBox& message, std::stop_token stop) {
  return AskByDialog<TDialogButton>(
      stop, [=](QWidget* parent) { return NewMessageBox(message, parent); },
      [](QMessageBox&, int result) {
        const auto pressed =
            std::ranges::find(Buttons, result, [](const TButton& button) { return int(button.Standard); });
        return pressed == std::end(Buttons) ? TDialogButton::None : pressed->Button;
      });
}

std::optional<QString> TDesktopDialogs::AskText(const QString& title, const QString& prompt,
                                                const QString& text, std::stop_token stop) {
  return AskByDialog<std::optional<QString>>(
      stop,
      [=](QWidget* parent) {
        const auto dialog = new QInputDialog(parent);
        dialog->setWindowTitle(TitleOr(title));
        dialog->setLabelText(prompt);
        dialog->setTextValue(text);
        for (QLabel* const label : dialog->findChildren<QLabel*>()) label->setTextFormat(Qt::PlainText);
        return dialog;
      },
      [](QInputDialog& dialog, int) { return dialog.textValue(); });
}

std::optional<TChosenFiles> TDesktopDialogs::ChooseFiles(const TFileDialog& request, std::stop_token stop) {
  return AskByDialog<std::optional<TChosenFiles>>(
      stop, [=](QWidget* parent) { return NewFileDialog(request, parent); },
      [](QFileDialog& dialog, int) {
        const QStringList names = dialog.selectedFiles();
        const qsizetype filter = dialog.nameFilters().indexOf(dialog.selectedNameFilter());
        return TChosenFiles{{names.begin(), names.end()}, size_t(std::max(qsizetype(0), filter))};
      });
}

std::optional<QString> TDesktopDialogs::ChooseFolder(const QString& title, const QString& folder,
                                                     std::stop_token stop) {
  return AskByDialog<std::optional<QString>>(
      stop,
      [=](QWidget* parent) {
        const auto dialog = new QFileDialog(parent, TitleOr(title), folder);
        dialog->setFileMode(QFileDialog::Directory);
        dialog->setOption(QFileDialog::ShowDirsOnly);
        return dialog;
      },
      [](QFileDialog& dialog, int) { return dialog.selectedFiles().front(); });
}

namespace {

// A page as a dialog.
class TPageDialog : public QDialog {
 public:
  TPageDialog(TPropertyPage& page, QWidget* parent) : QDialog(parent), FPage(page) {
    setWindowTitle(page.PageName());
    const auto layout = new QVBoxLayout(this);
    const auto widget = new TPageWidget(page);
    layout->addWidget(widget);
    const auto buttons = NewDialogButtons(*this);
    layout->addWidget(buttons);
    const auto update = [&page, ok = buttons->button(QDialogButtonBox::Ok)] {
      ok->setEnabled(page.IsComplete());
    };
    widget->SetOnRedraw(update);
    update();
  }

  void accept() override {
    try {
      if (FPage.Validate()) QDialog::accept();
    } catch (const std::exception&) {
      ShowCurrentException();
    }
  }

 private:
  TPropertyPage& FPage;
};

}  // namespace

bool TDesktopDialogs::EditPage(TPropertyPage& page) {
  return AskByDialog<bool>(
      {}, [&page](QWidget* parent) { return new TPageDialog(page, parent); },
      [](QDialog&, int) { return true; });
}

std::optional<QString> TDesktopDialogs::EditPath(const IStringExpand* expander, const QString& path,
                                                 const TPathList& list) {
  return AskByDialog<std::optional<QString>>(
      {}, [=](QWidget* parent) { return new TKQPathEdit(expander, path, list, parent); },
      [](TKQPathEdit& editor, int) { return editor.GetPath(); });
}

bool TDesktopDialogs::EditFileSelections(TFileSelectionList& selections, bool& showsHidden) {
  return AskByDialog<bool>(
      {}, [&](QWidget* parent) { return new TFrmFileSelections(selections, parent); },
      [&](TFrmFileSelections& form, int) {
        selections = form.GetFileSelections();
        showsHidden = form.GetShowHidden();
        return true;
      });
}

}  // namespace Tarvo
