#pragma once

namespace Tarvo {

// Called once by hosts with windows, after InitCore and with a QApplication: the core then opens the dialogs
// of the desktop, and Qt's event loop does the work that the engine has for the main thread.
void InitForms();

// Only has Qt's event loop do the work for the main thread: for a host with dialogs of its own.
void ServeMainThread();

}  // namespace Tarvo
