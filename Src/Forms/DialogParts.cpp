#include "Forms/DialogParts.h"

#include <QDialog>
#include <QScreen>

#include "Forms/Handlers.h"

namespace Tarvo {

namespace {

std::function<void(int)> ShowHelp;

}  // namespace

void SetShowHelp(std::function<void(int helpContext)> showHelp) { ShowHelp = std::move(showHelp); }

QDialogButtonBox* NewDialogButtons(QDialog& dialog, int helpContext) {
  const auto buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
  if (ShowHelp) buttons->addButton(QDialogButtonBox::Help);
  QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
  QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
  Connect(buttons, &QDialogButtonBox::helpRequested, [helpContext] { ShowHelp(helpContext); });
  return buttons;
}

void ResizeToText(QDialog& dialog, int characters, int lines) {
  const QFontMetrics metrics = dialog.fontMetrics();
  const QSize wanted(metrics.averageCharWidth() * characters, metrics.height() * lines);
  dialog.resize(wanted.boundedTo(dialog.screen()->availableSize()));
}

}  // namespace Tarvo
