#pragma once

#include <functional>

#include <QApplication>
#include <QDialog>
#include <QTimer>

namespace Tarvo {

// Does something with the dialog that opens next, from inside its event loop.
inline void WhenDialogOpens(std::function<void(QDialog& dialog)> use) {
  QTimer::singleShot(0, qApp, [use = std::move(use)] {
    const auto dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    if (dialog && dialog->isVisible())
      use(*dialog);
    else
      WhenDialogOpens(use);
  });
}

}  // namespace Tarvo
