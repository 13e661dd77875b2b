// Groups of options, from which all that can be set in the options dialog descends.
#pragma once

#include <atomic>

#include "Options/Store.h"
#include "Utils/Ciphers/Crypto.h"
#include "Utils/Guarded.h"
#include "Utils/Objects/Object.h"

namespace Tarvo {

// A group of options with one section in an option file. Any thread may read options while the host changes
// them, so they are guarded. The class table has the title of the group and, under the name of its entry in
// the file, every option; an alias is its name in scripts:
//
//   void TKQValidateOptions::Describe(TClass<TKQValidateOptions, TKQOptionsObject>& c) {
//     using T = TKQValidateOptions;
//     c.Title("Validation");
//     c.Property("AutoValidation", &T::GetAutoValidation, &T::SetAutoValidation);
//   }
//
// What the file does not have, has the value of a new object.
class TKQOptionsObject : public TObject {
 public:
  virtual TKQOptionType GetOptionType() const { return TKQOptionType::ktMachine; }
  virtual QString GetOptionsName() const;  // the title, for people
  virtual QString GetOptionsCategory() const = 0;
  virtual QString GetOptionKey() const = 0;  // the section
  // Read where that one is missing, and then removed.
  virtual QString GetOldVersionOptionKey() const { return {}; }
  virtual QString GetSearchKeyWords() const { return {}; }
  // For messages: where people find the option in the file.
  QString Locate(const QString& option) const;

  // The store is open at the section, which is empty when options are saved. Overrides add what the class
  // table cannot say.
  virtual void LoadOptions(TKQOptionsStore& store);
  virtual void SaveOptions(TKQOptionsStore& store) const;

  virtual bool IsModified() const { return FModified; }  // since the options were loaded or saved
  bool GetWasUpgraded() const { return FWasUpgraded; }   // they come from the section of an older version

  // Under the cipher that the user has chosen for all options. What is encrypted with the other one is still
  // read; what is not readable at all raises ECryptoError.
  static QString EncryptString(const QString& value);
  QString DecryptString(const QString& value, const QString& option) const;
  virtual bool ChoosesCipher() const { return false; }  // then this group is loaded before the others

 protected:
  static std::atomic<TCryptoAlgorithm> FDefaultCryptoAlgorithm;

  void SetModified() { FModified = true; }
  template <class V>
  void Change(TGuarded<V>& option, const std::type_identity_t<V>& value) {
    const auto current = option.Lock();
    if (*current == value) return;
    *current = value;
    SetModified();
  }

 private:
  friend class TKQOptionsList;

  std::atomic<bool> FModified = false;
  std::atomic<bool> FWasUpgraded = false;
  // What SaveOptions wrote when the group was last saved, or would have written when it was loaded.
  TOptionChanges FLastSaved;
};

}  // namespace Tarvo
