#include "Platform/Module.h"

#include <QFile>
#include <dlfcn.h>

namespace Tarvo::Platform {

TModule OpenModule(const QString& fileName, QString& error) {
  const TModule module = dlopen(QFile::encodeName(fileName).constData(), RTLD_NOW | RTLD_NODELETE);
  if (!module) error = QFile::decodeName(dlerror());
  return module;
}

QFunctionPointer FindInModule(TModule module, const char* function) {
  return reinterpret_cast<QFunctionPointer>(dlsym(module, function));
}

}  // namespace Tarvo::Platform
