// Names by which a program finds its resources. Those of a form have the full name of its class.
#pragma once

#include <QString>

namespace Tarvo {

// The first class in a source text; empty where there is none.
QString FindCSharpClass(const QString& source);  // only one in a namespace
QString FindVisualBasicClass(const QString& source);
QString FindJSharpClass(const QString& source);  // a public one, without its package

QString AddNameSpace(const QString& space, const QString& name);  // "Space.Name". Either may be empty

}  // namespace Tarvo
