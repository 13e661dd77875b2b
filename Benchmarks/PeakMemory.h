// How much memory a piece of work needs.
#pragma once

#include <QFile>

namespace Tarvo {

// In bytes, of this process, since the last call of ForgetPeakMemory.
inline qint64 PeakMemory() {
  QFile file(QStringLiteral("/proc/self/status"));
  if (!file.open(QIODevice::ReadOnly)) return 0;
  const QByteArray status = file.readAll();
  const QByteArray line = status.mid(status.indexOf("VmHWM:") + 6);
  return line.left(line.indexOf("kB")).trimmed().toLongLong() * 1024;
}

inline void ForgetPeakMemory() {
  QFile file(QStringLiteral("/proc/self/clear_refs"));
  if (file.open(QIODevice::WriteOnly)) file.write("5");
}

}  // namespace Tarvo
