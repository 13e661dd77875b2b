#include "Utils/Ciphers/Crypto.h"

#include <array>
#include <memory>

#include <gcrypt.h>
#include <string.h>

#include "Utils/Ciphers/Gcrypt.h"
#include "Utils/Ciphers/Hash.h"
#include "Utils/Encodings.h"
#include "Utils/Guarded.h"
#include "Utils/ReplaceFile.h"
#include "Utils/Streams.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

constexpr qsizetype BlowfishBlock = 8;
constexpr qsizetype AESBlock = 16;
constexpr qsizetype StreamPiece = 8192;  // whole blocks

enum class TDirection { Encrypt, Decrypt };

void Check(gcry_error_t error, QStringView function) {
  if (error) throw EException(Format(u"%s error: %d", function, int(gcry_err_code(error))));
}

// The digest of a password, wiped when it goes.
class TKeyInfo {
 public:
  TKeyInfo(const QByteArray& password, THashAlgorithm algorithm)
      : FKey(THash::GetHashBytes(password, algorithm)) {}
  ~TKeyInfo() { explicit_bzero(FKey.data(), FKey.size()); }
  TKeyInfo(const TKeyInfo&) = delete;
  TKeyInfo& operator=(const TKeyInfo&) = delete;

  const QByteArray& GetKey() const { return FKey; }

 private:
  QByteArray FKey;
};

// A cipher of the library with its key, in one mode.
class TCipher {
 public:
  TCipher(int algorithm, int mode, const QByteArray& key) {
    StartGcrypt();
    gcry_cipher_hd_t handle = nullptr;
    Check(gcry_cipher_open(&handle, algorithm, mode, 0), u"BCryptOpenAlgorithmProvider");
    FHandle.reset(handle);
    // One password in 30,000 makes a key that Blowfish calls weak. Its secrets must stay readable.
    gcry_cipher_ctl(handle, GCRYCTL_SET_ALLOW_WEAK_KEY, nullptr, 1);
    const gcry_error_t error = gcry_cipher_setkey(handle, key.data(), key.size());
    if (gcry_err_code(error) != GPG_ERR_WEAK_KEY) Check(error, u"BCryptGenerateSymmetricKey");
  }

  void SetVector(const QByteArray& vector) {
    Check(gcry_cipher_setiv(FHandle.get(), vector.data(), vector.size()), u"BCryptSetProperty");
  }

  void Transform(TDirection direction, QByteArray& bytes) {
    if (direction == TDirection::Encrypt)
      Check(gcry_cipher_encrypt(FHandle.get(), bytes.data(), bytes.size(), nullptr, 0), u"BCryptEncrypt");
    else
      Check(gcry_cipher_decrypt(FHandle.get(), bytes.data(), bytes.size(), nullptr, 0), u"BCryptDecrypt");
  }

 private:
  struct TClose {
    void operator()(gcry_cipher_hd_t handle) const { gcry_cipher_close(handle); }
  };
  std::unique_ptr<gcry_cipher_handle, TClose> FHandle;
};

// Blowfish under a password. Every text and every stream starts from the same vector.
class TBlowfish {
 public:
  explicit TBlowfish(const QString& password)
      : FKey(EncodeText(password, TTextEncoding::Ansi), THashAlgorithm::SHA1), FStart(BlowfishBlock, '\0') {
    TCipher(GCRY_CIPHER_BLOWFISH, GCRY_CIPHER_MODE_ECB, FKey.GetKey()).Transform(TDirection::Encrypt, FStart);
  }

  const QByteArray& GetStart() const { return FStart; }

  TCipher Open(int mode, const QByteArray& vector) const {
    TCipher cipher(GCRY_CIPHER_BLOWFISH, mode, FKey.GetKey());
    cipher.SetVector(vector);
    return cipher;
  }

 private:
  TKeyInfo FKey;
  QByteArray FStart;
};

QByteArray TransformWithBlowfish(TDirection direction, QByteArray bytes, const QString& password) {
  const TBlowfish blowfish(password);
  blowfish.Open(GCRY_CIPHER_MODE_CFB8, blowfish.GetStart()).Transform(direction, bytes);
  return bytes;
}

// Whole blocks are chained (CBC). What is left over at the end is not padded but mixed with the encrypted
// last block, as in CFB.
void TransformStream(TDirection direction, QIODevice& input, QIODevice& output, const QString& password) {
  const TBlowfish blowfish(password);
  TCipher blocks = blowfish.Open(GCRY_CIPHER_MODE_CBC, blowfish.GetStart());
  QByteArray lastBlock = blowfish.GetStart();  // of the encrypted side
  ReadPieces(input, StreamPiece, [&](const QByteArray& piece) {
    QByteArray whole = piece.left(piece.size() - piece.size() % BlowfishBlock);
    QByteArray rest = piece.mid(whole.size());
    if (!whole.isEmpty()) {
      if (direction == TDirection::Decrypt) lastBlock = whole.right(BlowfishBlock);
      blocks.Transform(direction, whole);
      if (direction == TDirection::Encrypt) lastBlock = whole.right(BlowfishBlock);
    }
    if (!rest.isEmpty()) blowfish.Open(GCRY_CIPHER_MODE_CFB, lastBlock).Transform(direction, rest);
    WriteBytes(output, whole + rest);
  });
}

QByteArray TransformWithAES(TDirection direction, QByteArray bytes, const QString& password) {
  // Without a password there is no key, which the library refuses.
  const TKeyInfo key(password.toUtf8(), THashAlgorithm::SHA256);
  TCipher(GCRY_CIPHER_AES256, GCRY_CIPHER_MODE_ECB, password.isEmpty() ? QByteArray() : key.GetKey())
      .Transform(direction, bytes);
  return bytes;
}

// Every byte of the padding holds its length, 1 to 16.
QByteArray AddPadding(const QByteArray& bytes) {
  const qsizetype length = AESBlock - bytes.size() % AESBlock;
  return bytes + QByteArray(length, char(length));
}

QByteArray RemovePadding(const QByteArray& bytes) {
  const qsizetype length = bytes.isEmpty() ? 0 : bytes.back();
  if (length < 1 || length > AESBlock || !bytes.endsWith(QByteArray(length, char(length))))
    Check(GPG_ERR_DECRYPT_FAILED, u"BCryptDecrypt");
  return bytes.chopped(length);
}

QString ToBase64(const QByteArray& bytes) { return QString::fromLatin1(bytes.toBase64()); }

// Blanks and line breaks do not count, nor does an incomplete group at the end.
QByteArray FromBase64(const QString& text) {
  QByteArray digits = text.toLatin1();
  digits.removeIf([](char c) { return QChar::isSpace(uchar(c)); });
  digits.chop(digits.size() % 4);
  return QByteArray::fromBase64(digits);
}

QByteArray DecryptBlowfishString(const QString& value, const QString& password) {
  return TransformWithBlowfish(TDirection::Decrypt, FromBase64(value), password);
}

QString Encrypt(TCryptoAlgorithm algorithm, const QString& value, const QString& password) {
  if (algorithm == TCryptoAlgorithm::AES256) return TCNGCrypt::Encrypt(value, password);
  return ToBase64(TransformWithBlowfish(TDirection::Encrypt, value.toUtf8(), password));
}

QString Decrypt(TCryptoAlgorithm algorithm, const QString& value, const QString& password) try {
  if (algorithm == TCryptoAlgorithm::AES256) return TCNGCrypt::Decrypt(value, password);
  return DecodeText(DecryptBlowfishString(value, password), TTextEncoding::Utf8);
} catch (const EException& error) {
  throw ECryptoError(error.GetMessage());
}

QByteArray ReadFromStart(QIODevice& stream) {
  stream.seek(0);
  return ReadBytes(stream);
}

// By algorithm.
using TPasswords = std::array<QString, 2>;
TGuarded<TPasswords>& DefaultPasswords() {
  static TGuarded<TPasswords> passwords({u"Q!7wmrplHa9=k"_s, u"Wm4#qLp8Zt!rYc2%Hv7*Nb3~Kx6^Df9&"_s});
  return passwords;
}

QString DefaultPassword(TCryptoAlgorithm algorithm) {
  return DefaultPasswords().Lock()->at(size_t(algorithm));
}

}  // namespace

QString TCryptoUtils::EncryptString(TCryptoAlgorithm algorithm, const QString& value) {
  return value.isEmpty() ? QString() : Encrypt(algorithm, value, DefaultPassword(algorithm));
}

QString TCryptoUtils::DecryptString(TCryptoAlgorithm algorithm, const QString& value) {
  return value.isEmpty() ? QString() : Decrypt(algorithm, value, DefaultPassword(algorithm));
}

QString TCryptoUtils::EncryptStringWithKey(TCryptoAlgorithm algorithm, const QString& value,
                                           const QString& key) {
  if (value.isEmpty()) return {};
  if (key.isEmpty()) throw EArgumentException(u"Empty password provided to EncryptStringWithKey "_s);
  return Encrypt(algorithm, value, key);
}

QString TCryptoUtils::DecryptStringWithKey(TCryptoAlgorithm algorithm, const QString& value,
                                           const QString& key) {
  if (value.isEmpty()) return {};
  if (key.isEmpty()) throw EArgumentException(u"Empty password provided to DecryptStringWithKey "_s);
  return Decrypt(algorithm, value, key);
}

std::optional<QString> TCryptoUtils::TryDecryptString(TCryptoAlgorithm algorithm, const QString& value,
                                                      const QString& key) try {
  if (value.isEmpty()) return QString();
  if (ToBase64(FromBase64(value)) != value.trimmed()) return {};
  const QString password = key.isEmpty() ? DefaultPassword(algorithm) : key;
  if (algorithm == TCryptoAlgorithm::AES256) return TCNGCrypt::Decrypt(value, password);
  const QByteArray bytes = DecryptBlowfishString(value, password);
  if (bytes.isEmpty() || !IsValidUtf8(bytes)) return {};
  return DecodeText(bytes, TTextEncoding::Utf8);
} catch (const EException&) {
  return {};
}

void TCryptoUtils::SetDefaultPassword(TCryptoAlgorithm algorithm, const QString& password) {
  DefaultPasswords().Lock()->at(size_t(algorithm)) = password;
}

void TCryptoUtils::EncryptStream(QIODevice& input, QIODevice& output, const QString& key) {
  TransformStream(TDirection::Encrypt, input, output, key);
}

void TCryptoUtils::DecryptStream(QIODevice& input, QIODevice& output, const QString& key) {
  TransformStream(TDirection::Decrypt, input, output, key);
}

QByteArray TCNGCrypt::Encrypt(const QByteArray& input, const QString& password) {
  return TransformWithAES(TDirection::Encrypt, AddPadding(input), password);
}

QByteArray TCNGCrypt::Decrypt(const QByteArray& input, const QString& password) {
  return RemovePadding(TransformWithAES(TDirection::Decrypt, input, password));
}

QString TCNGCrypt::Encrypt(const QString& value, const QString& password) {
  return ToBase64(Encrypt(EncodeText(value, TTextEncoding::Utf16LE), password));
}

QString TCNGCrypt::Decrypt(const QString& value, const QString& password) {
  const QByteArray bytes = Decrypt(FromBase64(value), password);
  if (bytes.size() % 2 != 0) Check(GPG_ERR_DECRYPT_FAILED, u"BCryptDecrypt");  // no text was encrypted
  return DecodeText(bytes, TTextEncoding::Utf16LE);
}

void TCNGCrypt::Encrypt(QIODevice& input, QIODevice& output, const QString& password) {
  WriteBytes(output, Encrypt(ReadFromStart(input), password));
}

void TCNGCrypt::Decrypt(QIODevice& input, QIODevice& output, const QString& password) {
  WriteBytes(output, Decrypt(ReadFromStart(input), password));
}

void TCNGCrypt::EncryptFile(const QString& inputFileName, const QString& outputFileName,
                            const QString& password) {
  ReplaceFile(outputFileName, Encrypt(ReadFile(inputFileName), password));
}

void TCNGCrypt::DecryptFile(const QString& inputFileName, const QString& outputFileName,
                            const QString& password) {
  ReplaceFile(outputFileName, Decrypt(ReadFile(inputFileName), password));
}

}  // namespace Tarvo
