#include "Forms/RunDialog.h"

namespace Tarvo {

int RunDialog(const QPointer<QDialog>& dialog, std::stop_token stop) {
  dialog->setAttribute(Qt::WA_QuitOnClose, false);  // a host without other windows goes on
  const std::stop_callback close(stop, [dialog] {
    TMainThread::Queue([dialog] {
      if (dialog) dialog->reject();
    });
  });
  return dialog->exec();
}

}  // namespace Tarvo
