// Digests of bytes, streams and files.
#pragma once

#include <QByteArray>
#include <QIODevice>
#include <QString>

namespace Tarvo {

enum class THashAlgorithm { MD5, SHA1, SHA256, SHA384, SHA512, CRC32 };

// Of a stream, everything from its position to its end counts.
class THash {
 public:
  static QByteArray GetHashBytes(QByteArrayView bytes, THashAlgorithm algorithm);
  static QByteArray GetHashBytes(QIODevice& stream, THashAlgorithm algorithm);
  static QByteArray GetHashBytesFromFile(const QString& fileName, THashAlgorithm algorithm);

  static QString GetHashString(QIODevice& stream, THashAlgorithm algorithm);
  static QString GetHashStringFromFile(const QString& fileName, THashAlgorithm algorithm);
  static QString DigestAsString(const QByteArray& digest);  // in lower-case hexadecimal digits
};

}  // namespace Tarvo
