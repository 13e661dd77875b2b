#include "Yaml/Reading/Lines.h"

#include "Yaml/Errors.h"

namespace Tarvo::Yaml {

void Fail(const IInputReader& reader, const QString& message) {
  throw EYAMLParseException(message, reader.Line(), reader.Column());
}

void SkipBlanks(IInputReader& reader) {
  while (IsBlank(reader.Current())) reader.Read();
}

int SkipSpaces(IInputReader& reader, int atMost) {
  int count = 0;
  for (; count < atMost && reader.Current() == u' '; ++count) reader.Read();
  return count;
}

void ReadLineBreak(IInputReader& reader) {
  if (reader.Read() == u'\r' && reader.Current() == u'\n') reader.Read();
}

bool IsAtDocumentMark(IInputReader& reader) {
  const char16_t c = reader.Current();
  return (c == u'-' || c == u'.') && reader.Column() == 1 && reader.Peek(1) == c && reader.Peek(2) == c &&
         IsBlankOrEnd(reader.Peek(3));
}

TLineGap SkipLineGap(IInputReader& reader) {
  TLineGap gap;
  while (IsLineBreak(reader.Current())) {
    ReadLineBreak(reader);
    ++gap.Breaks;
    gap.Indent = SkipSpaces(reader, std::numeric_limits<int>::max());
    SkipBlanks(reader);
  }
  return gap;
}

void AppendFolded(QString& text, int breaks) {
  if (breaks == 1) text += u' ';
  for (int i = 1; i < breaks; ++i) text += u'\n';
}

}  // namespace Tarvo::Yaml
