// The ciphers of stored secrets. All results are storage formats: equal input gives equal output, always.
#pragma once

#include <optional>

#include <QByteArray>
#include <QIODevice>
#include <QString>

#include "Utils/Exceptions.h"

namespace Tarvo {

enum class TCryptoAlgorithm { Blowfish, AES256 };  // options and scripts store the number

// A text could not be decrypted.
class ECryptoError : public EException {
 public:
  using EException::EException;
};

// An empty text stays empty, whatever the key. An empty key raises EArgumentException.
class TCryptoUtils {
 public:
  // Under the default password of the algorithm.
  static QString EncryptString(TCryptoAlgorithm algorithm, const QString& value);
  static QString DecryptString(TCryptoAlgorithm algorithm, const QString& value);

  // With a wrong key, AES raises ECryptoError and Blowfish gives garbled text.
  static QString EncryptStringWithKey(TCryptoAlgorithm algorithm, const QString& value, const QString& key);
  static QString DecryptStringWithKey(TCryptoAlgorithm algorithm, const QString& value, const QString& key);

  // Nothing for what EncryptString cannot have made of a text. Without a key, the default password counts.
  static std::optional<QString> TryDecryptString(TCryptoAlgorithm algorithm, const QString& value,
                                                 const QString& key = {});

  // The setting of the whole process. What is stored under one password decrypts only under the same.
  static void SetDefaultPassword(TCryptoAlgorithm algorithm, const QString& password);

  // Blowfish from the input's position to its end. The output is as long as the input.
  static void EncryptStream(QIODevice& input, QIODevice& output, const QString& key);
  static void DecryptStream(QIODevice& input, QIODevice& output, const QString& key);
};

// AES-256 under a password. Bytes that are no result of Encrypt, and a wrong password, raise EException.
class TCNGCrypt {
 public:
  static QByteArray Encrypt(const QByteArray& input, const QString& password);
  static QByteArray Decrypt(const QByteArray& input, const QString& password);

  static QString Encrypt(const QString& value, const QString& password);
  static QString Decrypt(const QString& value, const QString& password);

  // The whole input, also what stands before its position.
  static void Encrypt(QIODevice& input, QIODevice& output, const QString& password);
  static void Decrypt(QIODevice& input, QIODevice& output, const QString& password);

  // Both names may be those of one file. A failure leaves the output file as it was.
  static void EncryptFile(const QString& inputFileName, const QString& outputFileName,
                          const QString& password);
  static void DecryptFile(const QString& inputFileName, const QString& outputFileName,
                          const QString& password);
};

}  // namespace Tarvo
