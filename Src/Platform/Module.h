// Shared objects that the running program opens by itself: plug-ins and bridges.
#pragma once

#include <QFunctionPointer>
#include <QString>

namespace Tarvo::Platform {

using TModule = void*;

// Opens a file with all its symbols bound at once. It is never unmapped; a file that is open already is the
// same module. None, with the reason, when it does not open.
TModule OpenModule(const QString& fileName, QString& error);

// None when the module has no function of that name.
QFunctionPointer FindInModule(TModule module, const char* function);

}  // namespace Tarvo::Platform
