#pragma once

#include <QString>

namespace Tarvo {

// The full name of an assembly, as its file has it: "My Lib, Version=1.0.0.0, Culture=neutral,
// PublicKeyToken=6370bb683fb0d953". Raises EException when the file is no assembly.
QString ReadAssemblyName(const QString& fileName);

}  // namespace Tarvo
