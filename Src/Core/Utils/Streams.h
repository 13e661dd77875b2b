// Reading and writing of bytes in which no failure passes unseen: each raises EException.
#pragma once

#include <functional>
#include <memory>

#include <QByteArray>
#include <QFile>

namespace Tarvo {

// The one way to open a file whose content is read.
std::unique_ptr<QFile> OpenForReading(const QString& path);

// The next bytes of the stream; fewer than the size only at its end.
QByteArray ReadPiece(QIODevice& stream, qsizetype size);

// All that follows in the stream, in pieces of the size; only the last one is shorter.
void ReadPieces(QIODevice& stream, qsizetype size, const std::function<void(const QByteArray& piece)>& proc);

// All that follows in the stream, and all that a file holds.
QByteArray ReadBytes(QIODevice& stream);
QByteArray ReadFile(const QString& path);

void WriteBytes(QIODevice& stream, const QByteArray& bytes);

// Answers how many bytes were written. A disk that becomes full takes the first part of a piece without an
// error. Only writing the rest then gives the error.
qint64 WriteAll(QIODevice& stream, const char* data, qint64 size);

}  // namespace Tarvo
