// Bytes that nobody can read or change without a random key.
#pragma once

#include <QByteArray>

namespace Tarvo {

QByteArray MakeSealKey();

QByteArray Seal(const QByteArray& bytes, const QByteArray& key);
// Raises EException when somebody has changed them, or sealed them with another key.
QByteArray Unseal(const QByteArray& bytes, const QByteArray& key);

}  // namespace Tarvo
