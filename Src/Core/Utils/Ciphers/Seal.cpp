#include "Utils/Ciphers/Seal.h"

#include <memory>

#include <gcrypt.h>

#include "Utils/Ciphers/Gcrypt.h"
#include "Utils/Exceptions.h"
#include "Utils/Text.h"

namespace Tarvo {

namespace {

constexpr qsizetype KeySize = 32, VectorSize = 12, TagSize = 16;

void Check(gcry_error_t error) {
  if (error)
    throw EException(u"Cannot seal or unseal data: "_s + QString::fromLocal8Bit(gcry_strerror(error)));
}

QByteArray MakeRandomBytes(qsizetype size) {
  StartGcrypt();
  QByteArray bytes(size, Qt::Uninitialized);
  gcry_randomize(bytes.data(), size_t(size), GCRY_STRONG_RANDOM);
  return bytes;
}

class TSealCipher {
 public:
  TSealCipher(const QByteArray& key, const QByteArray& vector) {
    StartGcrypt();
    gcry_cipher_hd_t handle = nullptr;
    Check(gcry_cipher_open(&handle, GCRY_CIPHER_AES256, GCRY_CIPHER_MODE_GCM, 0));
    FHandle.reset(handle);
    Check(gcry_cipher_setkey(handle, key.data(), size_t(key.size())));
    Check(gcry_cipher_setiv(handle, vector.data(), size_t(vector.size())));
  }
  gcry_cipher_hd_t Get() const { return FHandle.get(); }

 private:
  struct TClose {
    void operator()(gcry_cipher_hd_t handle) const { gcry_cipher_close(handle); }
  };
  std::unique_ptr<gcry_cipher_handle, TClose> FHandle;
};

}  // namespace

QByteArray MakeSealKey() { return MakeRandomBytes(KeySize); }

QByteArray Seal(const QByteArray& bytes, const QByteArray& key) {
  const QByteArray vector = MakeRandomBytes(VectorSize);
  const TSealCipher cipher(key, vector);
  QByteArray sealed = bytes, tag(TagSize, Qt::Uninitialized);
  Check(gcry_cipher_encrypt(cipher.Get(), sealed.data(), size_t(sealed.size()), nullptr, 0));
  Check(gcry_cipher_gettag(cipher.Get(), tag.data(), TagSize));
  return vector + tag + sealed;
}

QByteArray Unseal(const QByteArray& bytes, const QByteArray& key) {
  if (bytes.size() < VectorSize + TagSize) Check(gcry_error(GPG_ERR_TOO_SHORT));
  const TSealCipher cipher(key, bytes.first(VectorSize));
  QByteArray result = bytes.mid(VectorSize + TagSize);
  Check(gcry_cipher_decrypt(cipher.Get(), result.data(), size_t(result.size()), nullptr, 0));
  Check(gcry_cipher_checktag(cipher.Get(), bytes.data() + VectorSize, TagSize));
  return result;
}

}  // namespace Tarvo
