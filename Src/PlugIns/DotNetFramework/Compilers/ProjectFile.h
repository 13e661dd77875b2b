// What the project files of Visual Studio .NET 2002 and 2003 and of C# Builder say.
#pragma once

#include "Utils/StringList.h"
#include "Utils/XML/XML.h"

namespace Tarvo {

// By the extension.
bool IsBuilderProject(const QString& projectFile);
bool IsCompactProject(const QString& projectFile);  // of the Compact Framework

// Raises EFailAction when the file cannot be read or is no XML.
TXMLDocument ReadProject(const QString& projectFile);

// The names of the configurations; none where the project cannot be read. Visual Studio has everything in an
// element that is named after the language.
TStringList LoadConfigListFromProject(const QString& projectFile, const QString& language);

// Elements of Visual Studio.
bool GetAttributeValueBoolean(const TXMLNode& element, QStringView name);
QString GetFilePath(const TXMLNode& file, const QString& projectFolder);  // as a full path
QString GetControlName(const TXMLNode& reference);                        // without the "Ax" of wrappers

QString AddLibraryExt(const QString& assembly);  // which projects leave out

// Projects of C# Builder have the options of a configuration one by one.
QString GetOptionValueString(const TXMLNode& config, const QString& name);
bool GetOptionValueBoolean(const TXMLNode& config, const QString& name);

}  // namespace Tarvo
