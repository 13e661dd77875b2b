#include "Platform/Module.h"

#include <cstring>

#include <QFile>
#include <dlfcn.h>
#include <link.h>

namespace Tarvo::Platform {

namespace {

// A file that is cut off opens, and ends the process when somebody uses what is missing.
bool IsCutOff(const QString& fileName) {
  QFile file(fileName);
  const auto read = [&file](quint64 place, auto& record) {
    return file.seek(qint64(place)) &&
           file.read(reinterpret_cast<char*>(&record), sizeof(record)) == sizeof(record);
  };
  ElfW(Ehdr) header;
  if (!file.open(QIODevice::ReadOnly) || !read(0, header) ||
      std::memcmp(header.e_ident, ELFMAG, SELFMAG) != 0)
    return false;  // opening it gives the error
  for (quint64 i = 0; i < header.e_phnum; ++i) {
    ElfW(Phdr) part;
    if (!read(header.e_phoff + i * header.e_phentsize, part)) return true;
    if (part.p_type == PT_LOAD && part.p_offset + part.p_filesz > quint64(file.size())) return true;
  }
  return false;
}

}  // namespace

TModule OpenModule(const QString& fileName, QString& error) {
  if (IsCutOff(fileName)) {
    error = QStringLiteral("The file is incomplete.");
    return nullptr;
  }
  const TModule module = dlopen(QFile::encodeName(fileName).constData(), RTLD_NOW | RTLD_NODELETE);
  if (!module) error = QFile::decodeName(dlerror());
  return module;
}

QFunctionPointer FindInModule(TModule module, const char* function) {
  return reinterpret_cast<QFunctionPointer>(dlsym(module, function));
}

}  // namespace Tarvo::Platform
