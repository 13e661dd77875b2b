// What all readers of texts over several lines have in common.
#pragma once

#include "Yaml/Reading/InputReader.h"

namespace Tarvo::Yaml {

// Raises EYAMLParseException for the current character.
[[noreturn]] void Fail(const IInputReader& reader, const QString& message);

constexpr bool IsBlankOrEnd(char16_t c) { return IsBlank(c) || IsLineBreak(c) || c == u'\0'; }

void SkipBlanks(IInputReader& reader);
int SkipSpaces(IInputReader& reader, int atMost);  // and tells how many there were
void ReadLineBreak(IInputReader& reader);          // CR LF, LF or CR

// "---" or "..." in column 1.
bool IsAtDocumentMark(IInputReader& reader);

// What stands between two lines of text: line breaks, and the indentation of the second line.
struct TLineGap {
  int Breaks = 0;
  int Indent = 0;
};

// Moves from a line break over all blank lines to the next text.
TLineGap SkipLineGap(IInputReader& reader);

// A single line break becomes a blank; of several ones, all but the first stay.
void AppendFolded(QString& text, int breaks);

}  // namespace Tarvo::Yaml
