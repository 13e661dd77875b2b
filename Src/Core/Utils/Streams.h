// Reading and writing of bytes in which no failure passes unseen: each raises EException.
#pragma once

#include <functional>

#include <QByteArray>
#include <QFile>

namespace Tarvo {

void OpenForReading(QFile& file);

// The next bytes of the stream; fewer than the size only at its end.
QByteArray ReadPiece(QIODevice& stream, qsizetype size);

// All that follows in the stream, in pieces of the size; only the last one is shorter.
void ReadPieces(QIODevice& stream, qsizetype size, const std::function<void(const QByteArray& piece)>& proc);

// All that follows in the stream, and all that a file holds.
QByteArray ReadBytes(QIODevice& stream);
QByteArray ReadFile(const QString& path);

void WriteBytes(QIODevice& stream, const QByteArray& bytes);

}  // namespace Tarvo
