/*
 * Builds the table of a class on top of its base's table and answers lookups in it. BuildClass
 * copies the base's lists, lets a callback describe the class, and has Finish fill the sections
 * and indexes, so the base must be finished before a class derived from it is built. The lists
 * hold plain pointers; a table owns only the properties and methods declared in its own class, so
 * a base table must outlive those built on it.
 */
#include "Utils/Objects/ClassInfo.h"

#include <algorithm>

#include "Utils/Exceptions.h"

namespace Tarvo {

// FNeverStored wins over a rule; with neither, the property is stored.
bool TPropertyInfo::IsStored(const TObject& object) const {
  return !FNeverStored && (!FStoredRule || (object.*FStoredRule)());
}

bool TPropertyInfo::IsSecret(const TObject& object) const {
  return FEncrypted || FSecret || (FSecretRule && (object.*FSecretRule)());
}

// Takes over only what editors show. Storage, secrecy and encryption belong to the new
// declaration, and the section comes from AddProperty.
void TPropertyInfo::TakeTexts(const TPropertyInfo& inherited) {
  FCaption = inherited.FCaption;
  FHelp = inherited.FHelp;
  FSubtype = inherited.FSubtype;
  FFileFilter = inherited.FFileFilter;
  FShown = inherited.FShown;
  FShownReadOnly = inherited.FShownReadOnly;
}

TVariant TMethodInfo::Call(TObject& object, std::span<TVariant> arguments) const {
  // With 3 parameters of which 1 is optional, 2 or 3 arguments pass. Adding FOptional on the left
  // avoids a subtraction that could wrap below zero in unsigned numbers.
  if (arguments.size() <= FParameters.size() && arguments.size() + FOptional >= FParameters.size())
    return DoCall(object, arguments);
  if (FElseNothing) return QString();
  throw EException(
      Format(u"%s expects %d parameters but got %d", FScriptName, FParameters.size(), arguments.size()));
}

TMethodSetup& TMethodSetup::Parameters(std::initializer_list<const char*> names) {
  Assert(names.size() == FMethod.FParameters.size(), "Every parameter of a method has a name");
  auto parameter = FMethod.FParameters.begin();
  for (const char* name : names) (parameter++)->Name = QString::fromLatin1(name);
  return *this;
}

TMethodSetup& TMethodSetup::Optional(int count) {
  FMethod.FOptional = count;
  return *this;
}

TMethodSetup& TMethodSetup::ElseNothing() {
  FMethod.FElseNothing = true;
  return *this;
}

TMethodSetup& TMethodSetup::Alias(const char* name) {
  FMethod.FScriptName = QString::fromLatin1(name);
  return *this;
}

TClassInfo::TClassInfo(const QString& name, const TClassInfo* base, Detail::TFactory factory)
    : FName(name), FBase(base), FFactory(factory) {
  if (!base) return;
  FProperties = base->FProperties;
  FMethods = base->FMethods;
  FSections = base->FSections;
  FHidden = base->FHidden;
  FEvents = base->FEvents;
  FHelpPage = base->FHelpPage;
  FHelpTopic = base->FHelpTopic;
}

bool TClassInfo::DescendsFrom(const TClassInfo& other) const {
  for (const TClassInfo* info = this; info; info = info->FBase)
    if (info == &other) return true;
  return false;
}

std::shared_ptr<TObject> TClassInfo::Create() const {
  Assert(CanCreate(), "An abstract class has no objects");
  return FFactory();
}

const TPropertyInfo* TClassInfo::FindProperty(QStringView name) const {
  const auto* found = FindName(FPropertyIndex, name);
  return found ? *found : nullptr;
}

void TClassInfo::AddProperty(std::unique_ptr<TPropertyInfo> property) {
  const auto same = [&](const TPropertyInfo* other) {
    return SameAscii(other->GetName(), property->GetName());
  };
  const auto inherited = std::ranges::find_if(FProperties, same);
  property->FSection = FSection;
  if (inherited != FProperties.end()) {
    property->TakeTexts(**inherited);
    Replace(*inherited, property.get());
  } else {
    FProperties.push_back(property.get());
  }
  // The move comes last, since the lines above still read the property through this pointer; the
  // object itself stays where it is, so the pointers in the lists hold.
  FOwnProperties.push_back(std::move(property));
}

// All three lists must change together, or editors would go on showing the base's property. The
// old pointer comes by value: a reference into FProperties would itself change with the first
// replacement, and the other lists would find nothing to replace.
void TClassInfo::Replace(const TPropertyInfo* inherited, const TPropertyInfo* property) {
  std::ranges::replace(FProperties, inherited, property);
  std::ranges::replace(FHidden, inherited, property);
  for (TPropertySection& section : FSections) std::ranges::replace(section.Properties, inherited, property);
}

// Searches the list because the index is filled only in Finish, and wants the exact letter case,
// unlike FindProperty.
const TPropertyInfo& TClassInfo::GetDeclared(const char* name) const {
  const QString text = QString::fromLatin1(name);
  const auto found = std::ranges::find(FProperties, text, &TPropertyInfo::GetName);
  Assert(found != FProperties.end(), "An editor shows properties that the class has");
  return **found;
}

void TClassInfo::AddToSection(const QString& heading, const TPropertyInfo* property) {
  // A property declared again already stands in the base's section through Replace, if the base
  // listed it, and stays there even when it is described under another heading.
  for (const TPropertySection& section : FSections)
    if (std::ranges::find(section.Properties, property) != section.Properties.end()) return;
  const auto section = std::ranges::find(FSections, heading, &TPropertySection::Heading);
  if (section != FSections.end())
    section->Properties.push_back(property);
  else
    FSections.push_back({heading, {property}});
}

const TEventInfo* TClassInfo::FindEvent(QStringView name) const {
  const auto found = std::ranges::find_if(
      FEvents, [name](const TEventInfo& event) { return SameLetters(event.Name, name); });
  return found == FEvents.end() ? nullptr : &*found;
}

void TClassInfo::AddMethod(std::unique_ptr<TMethodInfo> method) {
  const auto same = [&](const TMethodInfo* other) { return SameAscii(other->GetName(), method->GetName()); };
  const auto inherited = std::ranges::find_if(FMethods, same);
  // A method declared again takes the base's place in the order; the base's own table keeps the
  // old one.
  if (inherited != FMethods.end())
    *inherited = method.get();
  else
    FMethods.push_back(method.get());
  FOwnMethods.push_back(std::move(method));
}

void TClassInfo::Finish() {
  FStoredName = LowerLetters(FStoredName);
  for (QString& alias : FStoredAliases) alias = LowerLetters(alias);
  FSortedProperties = FProperties;
  std::ranges::stable_sort(FSortedProperties, [](const TPropertyInfo* left, const TPropertyInfo* right) {
    return CompareLetters(left->GetName(), right->GetName()) < 0;
  });
  // Inherited properties are already in the copied lists. A shown property with neither caption
  // nor section gets into no list.
  for (const auto& property : FOwnProperties) {
    const bool isListed = !property->FCaption.isEmpty() || !property->FSection.isEmpty();
    const bool isHidden = std::ranges::find(FHidden, property.get()) != FHidden.end();
    if (property->FShown && isListed)
      AddToSection(property->FSection, property.get());
    else if (!property->FShown && !isHidden)
      FHidden.push_back(property.get());
  }
  // emplace keeps the first entry, so when a property and a method share a script name, the
  // property wins.
  for (const TPropertyInfo* property : FProperties) {
    FPropertyIndex.emplace(property->GetName(), property);
    if (!property->GetScriptName().isEmpty())
      FScriptMembers.emplace(property->GetScriptName(), TMember{property, nullptr});
  }
  for (const TMethodInfo* method : FMethods)
    FScriptMembers.emplace(method->GetScriptName(), TMember{nullptr, method});
}

namespace Detail {

const TClassInfo& BuildClass(const QString& name, const TClassInfo* base, TFactory factory,
                             void (*describe)(TClassInfo&)) {
  auto info = std::make_unique<TClassInfo>(name, base, factory);
  describe(*info);
  info->Finish();
  return *info.release();  // tables live as long as the process
}

// For "[with T = Tarvo::TJob; N = 2]" the name is "TJob": it ends before the ";" and loses
// everything up to the last "::".
QString NameInSignature(std::string_view signature) {
  const size_t begin = signature.find("T = ") + 4;
  std::string_view name = signature.substr(begin, signature.find_first_of(";]", begin) - begin);
  const size_t colon = name.rfind("::");
  if (colon != std::string_view::npos) name.remove_prefix(colon + 2);
  return QString::fromLatin1(name.data(), qsizetype(name.size()));
}

}  // namespace Detail

}  // namespace Tarvo
