// What tests of pages and dialogs share. Test programs that link PageTests have it, a QApplication, and the
// tests of EveryPage.cpp, which walk over all registered pages.
#pragma once

#include <functional>
#include <memory>

#include <QWidget>

namespace Tarvo {

// Draws a window light and dark, in normal and in doubled text size, and fails where something is cut off.
// Where TARVO_PICTURES names a folder, the pictures are kept there.
void DrawInAllSizes(const QString& name, const std::function<std::unique_ptr<QWidget>()>& make);

}  // namespace Tarvo
