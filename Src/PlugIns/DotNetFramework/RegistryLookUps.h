// What the registry says of type libraries, assemblies and programs. Nothing raises: what is not there is
// empty. Paths come as they are registered.
#pragma once

#include <QString>

#include "Platform/Registry.h"

namespace Tarvo {

// The file of a type library; the identifier has its braces.
QString FindTypLib(const QString& guid, int majorVersion, int minorVersion, int localeID);
// The full name of the assembly by which its maker wants .NET programs to use it.
QString FindPrimaryInterop(const QString& guid, int majorVersion, int minorVersion);

// The global assembly cache.
QString GetGACFolder();

// Where the assemblies are that are registered under the last name of the path.
QString FindAssemblyKeyFolder(const QString& path);

// The first key whose name is a path that ends in that file. In such names, "|" separates folders.
QString FindAssemblyPath(const QString& fileName, Platform::TRegistryRoot root, const QString& key);
QString FindAssemblyPath(const QString& fileName);  // among those that installers have noted for the user

}  // namespace Tarvo
