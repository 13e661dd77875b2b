#pragma once

#include <functional>

#include <QDialogButtonBox>

class QDialog;

namespace Tarvo {

// Shows the help of the host for a topic. Without it, dialogs have no Help button.
void SetShowHelp(std::function<void(int helpContext)> showHelp);

// OK, Cancel and Help, which do what they say.
QDialogButtonBox* NewDialogButtons(QDialog& dialog, int helpContext = 0);

// Room for so many characters and lines, as far as the screen has it.
void ResizeToText(QDialog& dialog, int characters, int lines);

}  // namespace Tarvo
