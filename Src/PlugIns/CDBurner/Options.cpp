#include "PlugIns/CDBurner/Options.h"

#include <set>

#include "Options/Service.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

namespace {

const QString AliasEntry = u"BurnerAlias"_s;
const QString BurnerEntry = u"Burner"_s;

}  // namespace

void TKQCDOptions::Describe(TClass<TKQCDOptions, TKQOptionsObject>& c) {
  using T = TKQCDOptions;
  c.Title("CD/DVD Burning")
      .Help(
          "BurnerAlias0 is the name by which actions know the recorder in Burner0; BurnerAlias1 and Burner1 "
          "are the next ones. A recorder is its device and its product, which /sys/block/sr0/device/model "
          "has: /dev/sr0 PRODUCT. A file can take the place of a disc: stdio:/tmp/disc NAME.");
  c.Property("CaptureAllDebugMsgs", &T::GetCaptureAllDebugMsgs, &T::SetCaptureAllDebugMsgs).NotShown();
  c.Property("DefaultMaxImageSize", &T::GetDefaultMaxImageSize, &T::SetDefaultMaxImageSize)
      .Help("The maximagesize of actions that do not say it, in megabytes");
  c.Property("BurnerAliases", &T::GetBurnerAliases, &T::SetBurnerAliases).NotStored();
  c.Property("BurnerList", &T::GetBurnerList, &T::SetBurnerList).NotStored();
}

// People edit the file, too: a number that is missing or has no burner hides none of the others.
void TKQCDOptions::LoadOptions(TKQOptionsStore& store) {
  std::set<int> numbers;
  for (const QString& name : store.ReadCurrentSectionNames()) {
    if (!SameLetters(name.left(AliasEntry.size()), AliasEntry)) continue;
    bool isNumber = false;
    const int number = name.mid(AliasEntry.size()).toInt(&isNumber);
    if (isNumber) numbers.insert(number);
  }
  TStringList aliases, burners;
  for (const int number : numbers) {
    const QString alias = store.ReadString(AliasEntry + QString::number(number), {});
    const QString burner = store.ReadString(BurnerEntry + QString::number(number), {});
    if (alias.isEmpty() || burner.isEmpty()) continue;
    aliases.push_back(alias);
    burners.push_back(burner);
  }
  SetBurnerAliases(aliases);
  SetBurnerList(burners);
  TKQOptionsObject::LoadOptions(store);
}

void TKQCDOptions::SaveOptions(TKQOptionsStore& store) const {
  TKQOptionsObject::SaveOptions(store);
  const TStringList aliases = GetBurnerAliases(), burners = GetBurnerList();
  for (size_t i = 0; i < std::min(aliases.size(), burners.size()); ++i) {
    store.WriteString(AliasEntry + QString::number(i), aliases[i]);
    store.WriteString(BurnerEntry + QString::number(i), burners[i]);
  }
}

std::shared_ptr<TKQCDOptions> CDOptions() { return FindOptions<TKQCDOptions>(); }

QString AliasToBurner(const QString& alias) {
  if (alias.isEmpty()) return u"ERROR! No CD Burner alias selected"_s;
  const auto options = CDOptions();
  const qsizetype index = options ? options->GetBurnerAliases().IndexOf(alias) : -1;
  const TStringList burners = options ? options->GetBurnerList() : TStringList();
  if (index >= 0 && index < std::ssize(burners)) return burners[size_t(index)];
  return Format(
      u"ERROR! CD Burner not found for alias: %s\r\nPlease make sure the alias is defined in the CD Burner "
      u"Options",
      alias);
}

}  // namespace Tarvo
