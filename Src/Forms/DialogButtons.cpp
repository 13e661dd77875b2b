#include "Forms/DialogButtons.h"

#include <QDialog>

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

}  // namespace Tarvo
