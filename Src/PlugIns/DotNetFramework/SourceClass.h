// The full name of the first class in a source text. A program finds the resources of a form by that of its
// class. Empty where there is none.
#pragma once

#include <QString>

namespace Tarvo {

QString FindCSharpClass(const QString& source);  // only one in a namespace
QString FindVisualBasicClass(const QString& source);
QString FindJSharpClass(const QString& source);  // a public one, without its package

}  // namespace Tarvo
