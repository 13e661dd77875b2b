#include "CommandLine/Utils.h"

#include <limits>

#include <QList>

#include "Platform/Console.h"

namespace Tarvo::CommandLine {

namespace {

// Where to end the first line of a text that is too long for one.
qsizetype FindLineEnd(QStringView text, qsizetype width, QStringView breakCharacters) {
  const auto isBreak = [&](qsizetype i) {
    if (text[i].isSpace()) return true;
    return i > 1 && breakCharacters.contains(text[i - 1]) && text[i - 2].isLetterOrNumber();
  };
  for (qsizetype i = width; i > 0; --i)
    if (isBreak(i)) return i;
  for (qsizetype i = width + 1; i < text.size(); ++i)
    if (isBreak(i)) return i;
  return text.size();
}

}  // namespace

int GetConsoleWidth() {
  const int width = Platform::TerminalWidth();
  return width > 0 ? width : std::numeric_limits<int>::max();
}

std::vector<QString> TStringUtils::Split(QStringView theString, QStringView separator) {
  std::vector<QString> parts;
  for (const QStringView part : theString.split(separator, Qt::SkipEmptyParts))
    parts.push_back(part.toString());
  return parts;
}

std::vector<QString> TStringUtils::Wrap(QStringView text, qsizetype width, QStringView breakCharacters) {
  std::vector<QString> lines;
  for (const QString& paragraph : Split(text, u"\n")) {
    QStringView rest = QStringView(paragraph).trimmed();
    while (!rest.isEmpty()) {
      const qsizetype end = rest.size() <= width ? rest.size() : FindLineEnd(rest, width, breakCharacters);
      lines.push_back(rest.first(end).trimmed().toString());
      rest = rest.sliced(end).trimmed();
    }
  }
  return lines;
}

}  // namespace Tarvo::CommandLine
