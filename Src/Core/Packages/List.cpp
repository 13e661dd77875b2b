#include "Packages/List.h"

#include <algorithm>

#include "Options/Store.h"
#include "Utils/Path.h"

namespace Tarvo {

namespace {

const QString KnownPackages = u"KnownPackages"_s;
const QString DisabledPackages = u"DisabledPackages"_s;
const QString RemovedPackages = u"RemovedActionDefPackages"_s;

bool Contains(const std::vector<QString>& names, const QString& name) {
  return std::ranges::any_of(names, [&name](const QString& other) { return SamePath(other, name); });
}

void Remove(std::vector<QString>& names, const QString& name) {
  std::erase_if(names, [&name](const QString& other) { return SamePath(other, name); });
}

void Add(std::vector<QString>& names, const QString& name) {
  if (!Contains(names, name)) names.push_back(name);
}

// Writes sections whose entries an INI file may not be able to name. All others are written.
class TSectionWriter {
 public:
  explicit TSectionWriter(TKQOptionType type) : FStore(type) {}

  // People may have left out the "=" behind a name, without which it would stay.
  void Begin(const QString& section) {
    FStore.SetKey(section);
    for (const QString& name : FStore.ReadCurrentSectionNames()) Write(name);
    FStore.SetKey(section, true);
  }
  void Write(const QString& name, const QString& value = {}) {
    try {
      FStore.WriteString(name, value);
    } catch (const EIniFileException& error) {
      FError = error.GetMessage();
    }
  }
  void Commit() { FStore.Commit(); }
  void RaiseError() const {
    if (!FError.isEmpty()) throw EIniFileException(FError);
  }

 private:
  TKQOptionsStore FStore;
  QString FError;
};

}  // namespace

QString ExpandPackagePath(const QString& file) {
  return TPathUtils::ExpandRelativePath(file, TPathUtils::GetAppPath());
}

bool IsActionPackage(const QString& file) {
  const QString extension = ExtractFileExt(file);
  return SameAscii(extension, u".pkg") || SameAscii(extension, u".pkgx");
}

void TKQPackagesList::Load() {
  TKQOptionsStore machine(TKQOptionType::ktMachine), user(TKQOptionType::ktUser);
  machine.SetKey(KnownPackages);
  for (const QString& name : machine.ReadCurrentSectionNames())
    AddPackage(name, machine.ReadString(name, name), true);
  user.SetKey(DisabledPackages);
  for (const QString& name : user.ReadCurrentSectionNames()) DisablePackage(name);
  machine.SetKey(RemovedPackages);
  for (const QString& name : machine.ReadCurrentSectionNames()) Add(FRemovedActionDefPackages, name);
}

void TKQPackagesList::Save() const {
  TSectionWriter user(TKQOptionType::ktUser), machine(TKQOptionType::ktMachine);
  user.Begin(DisabledPackages);
  for (const QString& name : FDisabledPackages) user.Write(name);
  user.Commit();

  machine.Begin(KnownPackages);
  for (const auto& [file, description] : FKnownPackages)
    machine.Write(TPathUtils::ExtractRelativePath(file, TPathUtils::GetAppPath()), description);
  machine.Begin(RemovedPackages);
  for (const QString& name : FRemovedActionDefPackages) machine.Write(name);
  machine.Commit();

  user.RaiseError();
  machine.RaiseError();
}

qsizetype TKQPackagesList::KnownPackageIndex(const QString& file) const {
  const auto find = [this](auto matches) {
    const auto found = std::ranges::find_if(FKnownPackages, matches);
    return found == FKnownPackages.end() ? -1 : found - FKnownPackages.begin();
  };
  const auto findPath = [&find](const QString& path) {
    return find([&path](const TKnownPackage& known) { return SamePath(known.File, path); });
  };
  qsizetype index =
      find([&file](const TKnownPackage& known) { return SamePath(ExtractFileName(known.File), file); });
  const QString path = ExpandPackagePath(file);
  if (index < 0) index = findPath(path);
  if (index < 0 && SameAscii(ExtractFileExt(path), u".pkg")) index = findPath(path + u'x');
  return index;
}

bool TKQPackagesList::GetPackageEnabled(qsizetype index) const {
  return !Contains(FDisabledPackages, ExtractFileName(GetPackageFile(index)));
}

bool TKQPackagesList::IsPackageEnabled(const QString& file) const {
  const qsizetype index = KnownPackageIndex(file);
  return index >= 0 && GetPackageEnabled(index);
}

void TKQPackagesList::AddPackage(const QString& file, const QString& description, bool enabled) {
  const QString path = ExpandPackagePath(file), name = ExtractFileName(path);
  Remove(FRemovedActionDefPackages, name);
  FKnownPackages.push_back({path, description});
  if (!enabled) Add(FDisabledPackages, name);
}

void TKQPackagesList::EnablePackage(const QString& file) {
  const qsizetype index = KnownPackageIndex(file);
  if (index < 0)
    AddPackage(file, file, true);
  else
    Remove(FDisabledPackages, ExtractFileName(GetPackageFile(index)));
}

void TKQPackagesList::DisablePackage(const QString& file) {
  const qsizetype index = KnownPackageIndex(file);
  if (index >= 0) Add(FDisabledPackages, ExtractFileName(GetPackageFile(index)));
}

void TKQPackagesList::DeletePackage(qsizetype index) {
  const QString name = ExtractFileName(GetPackageFile(index));
  if (IsActionPackage(name)) Add(FRemovedActionDefPackages, name);
  ForgetPackage(index);
}

void TKQPackagesList::ForgetPackage(qsizetype index) {
  Remove(FDisabledPackages, ExtractFileName(GetPackageFile(index)));
  FKnownPackages.erase(FKnownPackages.begin() + index);
}

void TKQPackagesList::Clear() {
  while (GetCount() > 0) DeletePackage(0);
}

bool TKQPackagesList::IsRemovedActionDefPackage(const QString& file) const {
  return Contains(FRemovedActionDefPackages, ExtractFileName(file));
}

void TKQPackagesList::AddRemovedActionDefPackage(const QString& file) {
  const QString path = ExpandPackagePath(file);
  std::erase_if(FKnownPackages, [&path](const TKnownPackage& known) { return SamePath(known.File, path); });
  Add(FRemovedActionDefPackages, ExtractFileName(path));
}

}  // namespace Tarvo
