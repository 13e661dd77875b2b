// The small shared libraries around what only few actions need (Src/Bridges). They stand beside the engine's
// own, and each is opened when something of it is first used.
#pragma once

#include <QFunctionPointer>
#include <QString>

namespace Tarvo::Platform {

QString EngineFolder();  // where the engine's own library stands

// A function of the library libTarvo.NAME.so. None, with the reason, when the library does not open, as where
// it is not installed or lacks a library of the system.
QFunctionPointer FindInBridge(const QString& name, const char* function, QString& error);

}  // namespace Tarvo::Platform
