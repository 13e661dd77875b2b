#include "Packages/LoaderService.h"

#include <algorithm>

#include "Actions/Service.h"
#include "Packages/List.h"
#include "Utils/Path.h"
#include "Variables/GlobalNamespaceManager.h"

namespace Tarvo {

namespace {

bool IsPlugIn(const QString& file) { return SameAscii(ExtractFileExt(file), u".bpl"); }

// What registers meanwhile is known to come from that package. A plug-in may load another one.
class TCurrentPackage {
 public:
  explicit TCurrentPackage(const QString& file) : FOuter(ActionService().GetCurrentPackage()) {
    ActionService().SetCurrentPackage(file);
  }
  ~TCurrentPackage() { ActionService().SetCurrentPackage(IsPlugIn(FOuter) ? FOuter : QString()); }
  TCurrentPackage(const TCurrentPackage&) = delete;
  TCurrentPackage& operator=(const TCurrentPackage&) = delete;

 private:
  const QString FOuter;
};

}  // namespace

void TPackageLoadContext::AddSystemVariable(const QString& name, const QString& defaultValue,
                                            const QString& comment) const {
  GlobalVariableNamespaces().GetSystemVariableNamespace()->AddVariable(
      {.Name = name, .GroupName = u"System"_s, .DefaultValue = defaultValue, .Comment = comment});
}

bool TPackageLoadContext::IsSystemVariableDefined(const QString& name) const {
  return GlobalVariableNamespaces().GetSystemVariableNamespace()->ContainsVariable(name);
}

// Lists.

TPackage* TPackageList::Find(const QString& file) {
  const auto found = std::ranges::find_if(*this, [&](const TPackage& p) { return SamePath(p.File, file); });
  return found == end() ? nullptr : &*found;
}

bool TPackageList::PackageInList(const QString& file, bool checkLoaded) const {
  const TPackage* const package = Find(file);
  return package && (!checkLoaded || package->Module);
}

void TPackageList::RemovePackage(const QString& file) {
  if (const TPackage* const package = Find(file)) erase(begin() + (package - data()));
}

void TPackageList::LoadFromDelimitedList(const QString& files) {
  for (const QString& file : files.split(u';', Qt::SkipEmptyParts)) push_back({ExpandPackagePath(file), {}});
}

// Loading.

void TCorePackageLoaderService::LoadPackages(bool isIDE, bool showFileNames,
                                             const TPackageLoadFeedbackProc& feedback,
                                             const QString& exclusive) {
  TPackageList packages;
  if (!exclusive.isEmpty()) {
    packages.LoadFromDelimitedList(exclusive);
  } else {
    TKQPackagesList list;
    list.Load();
    for (qsizetype i = 0; i < list.GetCount(); ++i)
      if (list.GetPackageEnabled(i))
        packages.push_back({list.GetPackageFile(i), list.GetPackageDescription(i)});
  }
  AddKnownPackages(packages);

  TPackageLoadContext context(isIDE);
  for (size_t i = 0; i < FKnownPackages.size(); ++i) {  // a plug-in may load another one
    const auto [file, description, module] = FKnownPackages[i];
    if (!IsPlugIn(file)) continue;
    if (IsNameLoaded(file)) {
      Report(TPackageErrorReason::erAlreadyLoaded,
             file + u" ("_s + (description.isEmpty() ? u" - No Description - "_s : description) + u')');
      continue;
    }
    if (feedback)
      feedback(showFileNames ? u"Loading  : "_s + file : u"Loading  : "_s + description + u"..."_s);
    try {
      const Platform::TModule loaded = LoadFile(file, context);
      FKnownPackages[i].Module = loaded;
    } catch (const std::exception&) {
      Report(TPackageErrorReason::erLoadingError, file, CurrentExceptionMessage());
    }
  }
  if (feedback) feedback({});
}

void TCorePackageLoaderService::AddKnownPackages(const TPackageList& packages) {
  for (const TPackage& package : packages)
    if (!FKnownPackages.Find(package.File)) FKnownPackages.push_back(package);
}

// The same plug-in in two folders would register the same types.
bool TCorePackageLoaderService::IsNameLoaded(const QString& file) const {
  const QString name = ExtractFileName(file);
  return std::ranges::any_of(FKnownPackages, [&name](const TPackage& package) {
    return package.Module && SamePath(ExtractFileName(package.File), name);
  });
}

bool TCorePackageLoaderService::LoadPackage(const QString& file, IPackageLoadContext& context) {
  const QString path = ExpandPackagePath(file);
  if (FKnownPackages.PackageInList(path, true)) return true;
  TPackageList added;
  added.push_back({path, ExtractFileName(path)});
  AddKnownPackages(added);
  const Platform::TModule loaded = LoadFile(path, context);
  FKnownPackages.Find(path)->Module = loaded;
  return loaded != nullptr;
}

Platform::TModule TCorePackageLoaderService::LoadFile(const QString& file, IPackageLoadContext& context) {
  QString error;
  const Platform::TModule module = Platform::OpenModule(ToHostPath(file), error);
  if (!module) throw EPackageError(u"Cannot load the package "_s + file + u": "_s + error);
  const auto opened = FOpened.find(module);
  if (opened != FOpened.end()) return opened->second ? module : nullptr;

  const QFunctionPointer initialize = Platform::FindInModule(module, "Initialize");
  if (!initialize)
    throw EPackageError(file + u" is not a valid package file. It exports no function Initialize"_s);
  initialize();

  using TRegister = void (*)(IPackageLoadContext&);
  const auto registerPackage = reinterpret_cast<TRegister>(Platform::FindInModule(module, "KQRegister"));
  if (registerPackage) {
    const TCurrentPackage current(file);
    registerPackage(context);
  }
  FOpened[module] = registerPackage != nullptr;
  return registerPackage ? module : nullptr;
}

void TCorePackageLoaderService::Report(TPackageErrorReason reason, const QString& packageName,
                                       const QString& error) const {
  if (FErrorCallback) FErrorCallback(reason, packageName, error);
}

bool TCorePackageLoaderService::IsPackageLoaded(const QString& file) const {
  const QString path = ExpandPackagePath(file);
  return FKnownPackages.PackageInList(path, true) || FDynamicallyLoadedPackages.PackageInList(path, true);
}

void TCorePackageLoaderService::UnloadPackages() {
  UnloadPackageList(FKnownPackages);
  UnloadPackageList(FDynamicallyLoadedPackages);
}

void TCorePackageLoaderService::UnloadPackageList(TPackageList& list) {
  for (TPackage& package : list) package.Module = nullptr;
}

std::vector<QString> TCorePackageLoaderService::GetKnownPackageDescriptions() const {
  std::vector<QString> descriptions;
  for (const auto& [file, description, module] : FKnownPackages)
    if (IsPlugIn(file)) descriptions.push_back(description.isEmpty() ? file : description);
  return descriptions;
}

TCorePackageLoaderService& CorePackageLoaderService() {
  static TCorePackageLoaderService service;
  return service;
}

}  // namespace Tarvo
