#include "Platform/Console.h"

#include <QFile>
#include <sys/ioctl.h>
#include <unistd.h>

namespace Tarvo::Platform {

std::vector<QString> ProcessArguments() {
  QFile file(QStringLiteral("/proc/self/cmdline"));
  std::vector<QString> arguments;
  if (!file.open(QIODevice::ReadOnly)) return arguments;
  QByteArray texts = file.readAll();
  if (texts.endsWith('\0')) texts.chop(1);  // a NUL ends every argument
  for (const QByteArray& text : texts.split('\0')) arguments.push_back(QFile::decodeName(text));
  return arguments;
}

int TerminalWidth() {
  winsize size{};
  return ioctl(STDOUT_FILENO, TIOCGWINSZ, &size) == 0 ? size.ws_col : 0;
}

}  // namespace Tarvo::Platform
