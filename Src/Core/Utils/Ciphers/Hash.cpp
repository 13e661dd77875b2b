#include "Utils/Ciphers/Hash.h"

#include <gcrypt.h>

#include "Utils/Ciphers/Gcrypt.h"
#include "Utils/Exceptions.h"
#include "Utils/Streams.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

constexpr qsizetype PieceSize = 1 << 20;

int ToGcrypt(THashAlgorithm algorithm) {
  switch (algorithm) {
    case THashAlgorithm::MD5:
      return GCRY_MD_MD5;
    case THashAlgorithm::SHA1:
      return GCRY_MD_SHA1;
    case THashAlgorithm::SHA256:
      return GCRY_MD_SHA256;
    case THashAlgorithm::SHA384:
      return GCRY_MD_SHA384;
    case THashAlgorithm::SHA512:
      return GCRY_MD_SHA512;
    case THashAlgorithm::CRC32:
      return GCRY_MD_CRC32;
  }
  throw EArgumentException(u"Unsupported hash algorithm"_s);
}

// A digest that grows with the bytes added to it.
class TDigest {
 public:
  explicit TDigest(THashAlgorithm algorithm) : FAlgorithm(ToGcrypt(algorithm)) {
    StartGcrypt();
    const gcry_error_t error = gcry_md_open(&FHandle, FAlgorithm, 0);
    if (error)
      throw EException(Format(u"BCrypt error in %s: 0x%.8s", u"OpenAlgorithmProvider"_s,
                              UpperAscii(QString::number(error, 16))));
  }
  ~TDigest() { gcry_md_close(FHandle); }
  TDigest(const TDigest&) = delete;
  TDigest& operator=(const TDigest&) = delete;

  void Add(QByteArrayView bytes) { gcry_md_write(FHandle, bytes.data(), bytes.size()); }
  QByteArray Finish() {
    return {reinterpret_cast<const char*>(gcry_md_read(FHandle, FAlgorithm)),
            qsizetype(gcry_md_get_algo_dlen(FAlgorithm))};
  }

 private:
  int FAlgorithm;
  gcry_md_hd_t FHandle = nullptr;
};

}  // namespace

QByteArray THash::GetHashBytes(QByteArrayView bytes, THashAlgorithm algorithm) {
  TDigest digest(algorithm);
  digest.Add(bytes);
  return digest.Finish();
}

QByteArray THash::GetHashBytes(QIODevice& stream, THashAlgorithm algorithm) {
  TDigest digest(algorithm);
  ReadPieces(stream, PieceSize, [&](const QByteArray& piece) { digest.Add(piece); });
  return digest.Finish();
}

QByteArray THash::GetHashBytesFromFile(const QString& fileName, THashAlgorithm algorithm) {
  return GetHashBytes(*OpenForReading(fileName), algorithm);
}

QString THash::GetHashString(QIODevice& stream, THashAlgorithm algorithm) {
  return DigestAsString(GetHashBytes(stream, algorithm));
}

QString THash::GetHashStringFromFile(const QString& fileName, THashAlgorithm algorithm) {
  return DigestAsString(GetHashBytesFromFile(fileName, algorithm));
}

QString THash::DigestAsString(const QByteArray& digest) { return QString::fromLatin1(digest.toHex()); }

}  // namespace Tarvo
