#include "Utils/Files/StreamReader.h"

#include <algorithm>

#include "Utils/Exceptions.h"
#include "Utils/Streams.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

constexpr qsizetype MinBufferSize = 128;

bool EndsLine(QChar c) { return c == u'\r' || c == u'\n'; }

}  // namespace

TStreamReader::TStreamReader(std::shared_ptr<QIODevice> stream, TTextEncoding encoding, bool detectBOM,
                             qsizetype bufferSize)
    : FStream(std::move(stream)),
      FBufferSize(std::max(bufferSize, MinBufferSize)),
      FEncoding(encoding),
      FDetectBOM(detectBOM) {}

TStreamReader::TStreamReader(QIODevice& stream, TTextEncoding encoding, bool detectBOM, qsizetype bufferSize)
    : TStreamReader(std::shared_ptr<QIODevice>(std::shared_ptr<void>(), &stream), encoding, detectBOM,
                    bufferSize) {}

TStreamReader::TStreamReader(const QString& path, TTextEncoding encoding, bool detectBOM,
                             qsizetype bufferSize)
    : TStreamReader(std::shared_ptr<QIODevice>(OpenForReading(path)), encoding, detectBOM, bufferSize) {}

bool TStreamReader::EndOfStream() {
  while (Buffered().isEmpty() && !FNoDataInStream) FillBuffer();
  return Buffered().isEmpty();
}

int TStreamReader::Peek() { return EndOfStream() ? -1 : Buffered().front().unicode(); }
int TStreamReader::Read() { return EndOfStream() ? -1 : Take(1).front().unicode(); }

QString TStreamReader::Read(qsizetype count) {
  while (Buffered().size() < count && !FNoDataInStream) FillBuffer();
  return Take(count);
}

QString TStreamReader::ReadLine() {
  qsizetype length = 0;
  for (;;) {
    const QStringView text = Buffered();
    while (length < text.size() && !EndsLine(text[length])) ++length;
    if (FNoDataInStream || length + 1 < text.size()) break;  // one more character is there: the LF of a CR LF
    FillBuffer();
  }
  const QString line = Take(length);
  Take(Buffered().startsWith(u"\r\n") ? 2 : 1);
  return line;
}

QString TStreamReader::ReadToEnd() {
  while (!FNoDataInStream) FillBuffer();
  return Take(Buffered().size());
}

void TStreamReader::Rewind() {
  if (!FStream->seek(0)) throw EException(u"Stream seek error. "_s + FStream->errorString());
  DiscardBufferedData();
  FAtBeginning = true;
}

void TStreamReader::DiscardBufferedData() {
  FBuffer.clear();
  FStart = 0;
  FCutCharacter.clear();
  FNoDataInStream = false;
}

void TStreamReader::FillBuffer() {
  const QByteArray piece = ReadPiece(*FStream, FBufferSize);
  FNoDataInStream = piece.isEmpty();
  QByteArray bytes = FCutCharacter + piece;
  if (FAtBeginning) SkipByteOrderMark(bytes);
  const qsizetype cut = FNoDataInStream ? 0 : CountCutBytes(bytes, FEncoding);
  FCutCharacter = bytes.last(cut);
  bytes.chop(cut);
  FBuffer.remove(0, FStart);
  FStart = 0;
  FBuffer += DecodeText(bytes, FEncoding);
}

void TStreamReader::SkipByteOrderMark(QByteArray& bytes) {
  FAtBeginning = false;
  if (FDetectBOM) FEncoding = FindByteOrderMark(bytes).value_or(FEncoding);
  const QByteArray mark = GetByteOrderMark(FEncoding);
  if (bytes.startsWith(mark)) bytes.remove(0, mark.size());
}

QString TStreamReader::Take(qsizetype count) {
  const QString text = Buffered().left(count).toString();
  FStart += text.size();
  return text;
}

}  // namespace Tarvo
