#pragma once

#include "Options/OptionsObject.h"

namespace Tarvo {

// The cipher for the secrets in all options. It belongs to the process, not to the object.
class TCryptoOptionsObject : public TKQOptionsObject {
 public:
  static void Describe(TClass<TCryptoOptionsObject, TKQOptionsObject>& c);
  TKQOptionType GetOptionType() const override { return TKQOptionType::ktUser; }
  QString GetOptionsCategory() const override { return u"Orvane"_s; }
  QString GetOptionKey() const override { return u"Orvane\\Encryption"_s; }

  void LoadOptions(TKQOptionsStore& store) override;
  bool ChoosesCipher() const override { return true; }

  TCryptoAlgorithm GetDefaultCryptoAlgorithm() const { return FDefaultCryptoAlgorithm; }
  void SetDefaultCryptoAlgorithm(TCryptoAlgorithm value) {
    if (FDefaultCryptoAlgorithm.exchange(value) != value) SetModified();
  }
};

std::shared_ptr<TCryptoOptionsObject> CryptoOptions();

}  // namespace Tarvo
