// Helpers for texts on a terminal.
#pragma once

#include <vector>

#include <QString>

namespace Tarvo::CommandLine {

int GetConsoleWidth();  // 2147483647 when the standard output has no width

// Cuts texts into parts.
class TStringUtils {
 public:
  // The parts between the separators, without the empty ones.
  static std::vector<QString> Split(QStringView theString, QStringView separator);

  // Lines of at most so many characters, trimmed, without the empty ones. They end at blanks, and behind the
  // break characters that follow a letter or digit; a longer word keeps a line of its own.
  static std::vector<QString> Wrap(QStringView text, qsizetype width, QStringView breakCharacters);
};

}  // namespace Tarvo::CommandLine
