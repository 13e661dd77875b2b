#include <limits>

#include "Utils/Text.h"
#include "Yaml/Reading/Lines.h"
#include "Yaml/Reading/TextReaders.h"

namespace Tarvo::Yaml {

namespace {

constexpr QStringView LineBreak = u"\r\n";

struct THeader {
  bool IsFolded = false;
  char16_t Chomping = u'\0';  // "-" keeps no line break at the end, "+" all, else one stays
  int Indent = 0;             // of the text, below its parent; 0: as its first line has it
};

THeader ReadHeader(IInputReader& reader) {
  THeader header;
  header.IsFolded = reader.Read() == u'>';
  for (;; reader.Read()) {
    const char16_t c = reader.Current();
    if (c == u'-' || c == u'+')
      header.Chomping = c;
    else if (IsDigit(c))
      header.Indent = c - u'0';
    else
      break;
  }
  SkipBlanks(reader);
  if (reader.Current() == u'#' && IsBlank(reader.Previous())) {
    QString comment;
    reader.ReadUntil(IsLineBreak, comment);
  }
  if (!reader.IsAtEnd() && !IsLineBreak(reader.Current()))
    Fail(reader, u"Unexpected token in value context : Value"_s);
  ReadLineBreak(reader);
  return header;
}

void AppendLineBreaks(QString& text, int count) {
  for (int i = 0; i < count; ++i) text += LineBreak;
}

}  // namespace

QString ReadBlockText(IInputReader& reader, int parentIndent) {
  const THeader header = ReadHeader(reader);
  int indent = header.Indent > 0 ? std::max(parentIndent, 0) + header.Indent : -1;
  QString text;
  int breaks = 0;  // since the last line of text
  bool hasText = false, isIndented = false;
  while (!reader.IsAtEnd()) {
    reader.SavePosition();
    const int blanks = SkipSpaces(reader, indent < 0 ? std::numeric_limits<int>::max() : indent);
    if (IsLineBreak(reader.Current())) {
      reader.ClearSavedPosition();
      ReadLineBreak(reader);
      ++breaks;
      continue;
    }
    if (indent < 0) indent = std::max(blanks, parentIndent + 1);
    if (blanks < indent || reader.IsAtEnd() || IsAtDocumentMark(reader)) {
      reader.RestorePosition();
      break;
    }
    reader.ClearSavedPosition();

    // Lines that begin with further blanks are never folded.
    const bool wasIndented = std::exchange(isIndented, IsBlank(reader.Current()));
    if (header.IsFolded && hasText && !isIndented && !wasIndented)
      AppendFolded(text, breaks, LineBreak);
    else
      AppendLineBreaks(text, breaks);
    hasText = true;
    reader.ReadUntil(IsLineBreak, text);
    ReadLineBreak(reader);
    breaks = 1;  // also when the input ends without one
  }
  if (header.Chomping == u'+') AppendLineBreaks(text, breaks);
  if (header.Chomping == u'\0' && hasText) text += LineBreak;
  return text;
}

}  // namespace Tarvo::Yaml
