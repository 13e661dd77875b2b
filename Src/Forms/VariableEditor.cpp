#include "Forms/VariableEditor.h"

#include <QApplication>
#include <QKeyEvent>
#include <QWidget>

namespace Tarvo {

void ShowVariableEditor() {
  QWidget* const focused = QApplication::focusWidget();
  if (!focused) return;
  for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease})
    QApplication::postEvent(focused, new QKeyEvent(type, Qt::Key_F4, Qt::NoModifier));
}

}  // namespace Tarvo
