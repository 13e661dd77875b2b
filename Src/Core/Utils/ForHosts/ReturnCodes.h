// The exit codes with which hosts report how loading and running a project ended.
#pragma once

#include <QString>

namespace Tarvo {

QString ReturnCodeToText(qint32 code);

}  // namespace Tarvo
