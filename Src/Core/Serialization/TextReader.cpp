#include "Serialization/TextReader.h"

#include "Utils/Encodings.h"
#include "Utils/Streams.h"

namespace Tarvo {

TTextReader::TTextReader(QIODevice& stream) : TTextReader(DecodeText(ReadBytes(stream)).Text) {}

QStringView TTextReader::SubString(qsizetype index, qsizetype count) const {
  return index < 1 || index > FContent.size() ? QStringView() : QStringView(FContent).mid(index - 1, count);
}

void TTextReader::SetOffset(qsizetype offset) {
  FPosition = {1, 1, 1};
  while (FPosition.Offset < offset && !IsAtEnd()) Read();
}

bool TTextReader::ReadTo(QChar c) {
  for (QChar read = Read(); !read.isNull(); read = Read())
    if (read == c) return true;
  return false;
}

QChar TTextReader::ReadReverse() {
  const QChar c = Peek();
  if (IsAtStart()) return c;
  if (FPosition.Character > 1) {
    --FPosition.Offset;
    --FPosition.Character;
  } else {
    SetOffset(FPosition.Offset - 1);
  }
  return c;
}

bool TTextReader::Pop() {
  if (FStack.empty()) return false;
  FPosition = FStack.back();
  FStack.pop_back();
  return true;
}

bool TTextReader::PopAll() {
  if (FStack.empty()) return false;
  FPosition = FStack.front();
  FStack.clear();
  return true;
}

void TTextReader::Drop() {
  if (!FStack.empty()) FStack.pop_back();
}

// The LF of a CR LF belongs to the line end that the CR was.
void TTextReader::StartLine() {
  if (PeekReverse(0) == u'\r' || PeekReverse(1) != u'\r') ++FPosition.Line;
  FPosition.Character = 1;
}

}  // namespace Tarvo
