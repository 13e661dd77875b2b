#include "Forms/Handlers.h"

#include <QCoreApplication>

#include "Pages/Dialogs.h"
#include "Utils/Exceptions.h"

namespace Tarvo {

void ShowCurrentException() {
  const TMessageBox message = {.Text = CurrentExceptionMessage(),
                               .Title = QCoreApplication::applicationName(),
                               .Icon = TDialogIcon::Error};
  if (const auto dialogs = FindDialogs()) dialogs->ShowMessage(message, {});
}

}  // namespace Tarvo
