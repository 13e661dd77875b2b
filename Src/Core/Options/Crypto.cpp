#include "Options/Crypto.h"

#include "Options/Service.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TCryptoOptionsObject::Describe(TClass<TCryptoOptionsObject, TKQOptionsObject>& c) {
  using T = TCryptoOptionsObject;
  c.Title("Encryption");
  c.Property("DefaultCryptoAlgorithm", &T::GetDefaultCryptoAlgorithm, &T::SetDefaultCryptoAlgorithm);
}

// Where the file has no entry, Blowfish counts. The inherited function would take the value of a new object,
// which is the one that the process has already.
void TCryptoOptionsObject::LoadOptions(TKQOptionsStore& store) {
  const bool isAES = store.ReadInteger(u"DefaultCryptoAlgorithm"_s, 0) == int(TCryptoAlgorithm::AES256);
  SetDefaultCryptoAlgorithm(isAES ? TCryptoAlgorithm::AES256 : TCryptoAlgorithm::Blowfish);
}

std::shared_ptr<TCryptoOptionsObject> CryptoOptions() { return FindOptions<TCryptoOptionsObject>(); }

}  // namespace Tarvo
