// Writes large text files piece by piece.
#pragma once

#include <memory>

#include <QString>

#include "Utils/Encodings.h"
#include "Utils/ForHosts/BufferedFileStream.h"

namespace Tarvo {

// Writes text into a file in one encoding. An empty file gets its byte-order mark first; in any other,
// writing starts behind the mark that is there, over what follows. Every operation raises EException when it
// fails.
class TBufferedTextFileBuilder {
 public:
  // WriteOnly makes a new, empty file; ReadWrite keeps what there is.
  TBufferedTextFileBuilder(const QString& fileName, QIODevice::OpenMode mode, qsizetype bufferSize,
                           bool deleteOnClose, TTextEncoding encoding = TTextEncoding::Ansi);
  ~TBufferedTextFileBuilder();  // closes the file, and only then deletes it

  void Append(QStringView text);
  void AppendLine(QStringView text);  // ended by CR LF
  void AppendChar(QChar character) { Append(QStringView(&character, 1)); }
  bool IsEmpty() const { return GetPosition() == FStart; }

  const QString& GetFileName() const { return FFileName; }
  qint64 GetFileSize() const;  // also after Close
  qint64 GetPosition() const { return GetStream().pos(); }
  void SetPosition(qint64 position);

  void Flush();
  void Close();

 private:
  TBufferedFileStream& GetStream() const;

  const QString FFileName;
  const bool FDeleteOnClose;
  const TTextEncoding FEncoding;
  std::unique_ptr<TBufferedFileStream> FFileStream;  // none after Close
  qint64 FStart = 0;
  qint64 FFileSize = 0;
  QString FHalfCharacter;  // the first unit of a character whose second one is still to come
};

}  // namespace Tarvo
