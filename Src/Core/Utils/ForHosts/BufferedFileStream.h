// Files behind one buffer of a chosen size.
#pragma once

#include <QByteArray>
#include <QFile>

namespace Tarvo {

// Serves small reads and writes from memory; those that are at least as long as the buffer go straight to the
// file. What was written reaches the file with FlushBuffer, or when the stream is destroyed.
class TBufferedFileStream : public QIODevice {
 public:
  // Raises EException when the file cannot be opened. WriteOnly makes a new, empty file.
  TBufferedFileStream(const QString& fileName, OpenMode mode, qsizetype bufferSize);
  ~TBufferedFileStream() override;

  // Both raise EException when they fail.
  void FlushBuffer();
  void SetSize(qint64 size);

  qint64 size() const override;

 protected:
  // On a file that is open already and stays so.
  TBufferedFileStream(int handle, qsizetype bufferSize);

  qint64 readData(char* data, qint64 maxSize) override;
  qint64 writeData(const char* data, qint64 size) override;

  QFile FFile;

 private:
  bool Covers(qint64 position) const;
  bool FillAt(qint64 position);
  bool WriteBack();
  qint64 ReadFileAt(qint64 position, char* data, qint64 size);
  qint64 WriteFileAt(qint64 position, const char* data, qint64 size);

  const qsizetype FBufferSize;
  QByteArray FBuffer;  // what the file has, or shall have, from FBufStartPos on
  qint64 FBufStartPos = 0;
  bool FModified = false;
};

// The same for a file that somebody else has opened. It cannot be positioned behind its end.
class TpsBufferedHandleStream : public TBufferedFileStream {
 public:
  TpsBufferedHandleStream(int handle, qsizetype bufferSize);
  ~TpsBufferedHandleStream() override;

  int GetHandle() const { return FFile.handle(); }
  bool seek(qint64 position) override;
  void SetSize(qint64 size);  // a position behind the new end moves there
  void Commit();              // returns when the disk has everything; raises EException when it fails

 protected:
  TpsBufferedHandleStream(const QString& fileName, OpenMode mode, qsizetype bufferSize);
};

// The same for a file of its own.
class TpsBufferedFileStream : public TpsBufferedHandleStream {
 public:
  TpsBufferedFileStream(const QString& fileName, qsizetype bufferSize, OpenMode mode);

  QString GetFileName() const;  // the full path
};

}  // namespace Tarvo
