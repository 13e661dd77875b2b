// Reads text from a stream.
#pragma once

#include <memory>

#include <QIODevice>
#include <QString>

#include "Utils/Encodings.h"

namespace Tarvo {

// Reads characters, lines or the whole rest, and takes no more than a piece of the stream at a time for it. A
// byte-order mark at the beginning is no text; with detectBOM it also decides about the encoding.
class TStreamReader {
 public:
  explicit TStreamReader(std::shared_ptr<QIODevice> stream, TTextEncoding encoding = TTextEncoding::Utf8,
                         bool detectBOM = true, qsizetype bufferSize = 4096);
  explicit TStreamReader(QIODevice& stream, TTextEncoding encoding = TTextEncoding::Utf8,
                         bool detectBOM = true, qsizetype bufferSize = 4096);
  explicit TStreamReader(const QString& path, TTextEncoding encoding = TTextEncoding::Utf8,
                         bool detectBOM = true, qsizetype bufferSize = 4096);

  TTextEncoding GetCurrentEncoding() const { return FEncoding; }
  QIODevice& GetBaseStream() const { return *FStream; }
  bool EndOfStream();

  int Peek();  // the next character; -1 at the end
  int Read();
  QString Read(qsizetype count);  // fewer only at the end
  QString ReadLine();             // without its end, which is CR LF, LF or CR
  QString ReadToEnd();

  void Rewind();               // to the beginning of the stream
  void DiscardBufferedData();  // after the position of the stream was changed

 private:
  void FillBuffer();
  void SkipByteOrderMark(QByteArray& bytes);
  QStringView Buffered() const { return QStringView(FBuffer).sliced(FStart); }
  QString Take(qsizetype count);

  const std::shared_ptr<QIODevice> FStream;
  const qsizetype FBufferSize;
  TTextEncoding FEncoding;
  const bool FDetectBOM;
  bool FAtBeginning = true;
  bool FNoDataInStream = false;
  QByteArray FCutCharacter;  // the bytes of a character whose others are still in the stream
  QString FBuffer;           // read from FStart on
  qsizetype FStart = 0;
};

}  // namespace Tarvo
