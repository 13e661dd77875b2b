// What the sources that make pages of the reference share.
#pragma once

#include <QString>

namespace Tarvo {

inline QString Code(const QString& text) { return text.isEmpty() ? text : u'`' + text + u'`'; }

QString DescribeScripts();  // the page on what scripts can call

}  // namespace Tarvo
