#pragma once

#include <set>

#include "Options/OptionsObject.h"
#include "Packages/OptionsDef.h"

namespace Tarvo {

// Whether no log may show its value. Only texts are secrets: a log that hides a Boolean would hide each True.
bool IsSecret(const TStoredProperty& property);

// The live options of an action package. Scripts see the values as properties.
class TKQUserOptionsObject : public TKQOptionsObject {
 public:
  static void Describe(TClass<TKQUserOptionsObject, TKQOptionsObject>& c);

  // Values of the same name stay.
  void SetDefinition(const std::shared_ptr<const TKQUserOptionsDef>& definition);
  std::shared_ptr<const TKQUserOptionsDef> GetDefinition() const { return FDefinition.Get(); }
  // Raises when the title or a name cannot stand in an option file, or a default value means nothing. Such
  // options would keep those of everybody else from being saved.
  void CheckCanBeStored() const;
  TPropertyStore& GetPropertyStore() { return FPropertyStore; }
  // The texts of encrypted options, of any package, that scripts have asked for.
  static std::set<QString> GetGivenSecrets();

  TKQOptionType GetOptionType() const override;
  QString GetOptionsName() const override { return GetDefinition()->OptionTitle; }
  QString GetOptionsCategory() const override { return GetDefinition()->Category; }
  QString GetOptionKey() const override { return GetOptionsName(); }
  QString GetSearchKeyWords() const override { return GetDefinition()->SearchKeyWords; }
  void LoadOptions(TKQOptionsStore& store) override;
  void SaveOptions(TKQOptionsStore& store) const override;
  bool IsModified() const override;  // the values differ from those in the file

  TMemberKind FindMember(QStringView name) const override { return FPropertyStore.FindMember(name); }
  TVariant Invoke(QStringView name, std::span<TVariant> arguments) override;
  void Put(QStringView name, std::span<TVariant> arguments) override { FPropertyStore.Put(name, arguments); }
  std::vector<QString> GetMemberNames() const override { return FPropertyStore.GetMemberNames(); }

 private:
  TGuarded<std::shared_ptr<const TKQUserOptionsDef>> FDefinition{std::make_shared<TKQUserOptionsDef>()};
  TPropertyStore FPropertyStore;
};

}  // namespace Tarvo
