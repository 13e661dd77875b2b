// Loads plug-ins: shared objects named .bpl, which add types of actions, options and property pages.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "Packages/Context.h"
#include "Platform/Module.h"
#include "Utils/Exceptions.h"

namespace Tarvo {

// A file is no plug-in, or one that does not open here.
class EPackageError : public EException {
 public:
  using EException::EException;
};

// Progress for a splash screen; an empty text means that all is done.
using TPackageLoadFeedbackProc = std::function<void(const QString& message)>;

enum class TPackageErrorReason { erLoadingError, erAlreadyLoaded, erCustomErrorMessage };
using TPackageLoadErrorCallback =
    std::function<void(TPackageErrorReason reason, const QString& packageName, const QString& error)>;

class TPackageLoadContext : public IPackageLoadContext {
 public:
  explicit TPackageLoadContext(bool isIDE) : FIsIDE(isIDE) {}
  bool GetIsIDE() const override { return FIsIDE; }
  void AddSystemVariable(const QString& name, const QString& defaultValue,
                         const QString& comment) const override;
  bool IsSystemVariableDefined(const QString& name) const override;

 private:
  const bool FIsIDE;
};

struct TPackage {
  QString File, Description;
  Platform::TModule Module = nullptr;  // none as long as it is not loaded
};

class TPackageList : public std::vector<TPackage> {
 public:
  TPackage* Find(const QString& file);  // none when it is not there
  const TPackage* Find(const QString& file) const { return const_cast<TPackageList*>(this)->Find(file); }
  bool PackageInList(const QString& file, bool checkLoaded) const;
  void RemovePackage(const QString& file);
  void LoadFromDelimitedList(const QString& files);  // with semicolons between them
};

// Belongs to the main thread. A plug-in stays in the process until it ends, and registers its types once:
// whoever unloads it and loads it again gets what is there.
class TCorePackageLoaderService {
 public:
  // Loads the plug-ins that are enabled in the list of packages, or those of the exclusive list, which
  // semicolons separate. What does not load is reported to the error callback, and all others are loaded.
  void LoadPackages(bool isIDE, bool showFileNames = false, const TPackageLoadFeedbackProc& feedback = {},
                    const QString& exclusive = {});
  // Loads one more. Raises when it does not load; false when it has nothing to register.
  bool LoadPackage(const QString& file, IPackageLoadContext& context);
  bool IsPackageLoaded(const QString& file) const;

  void UnloadPackages();
  static void UnloadPackageList(TPackageList& list);

  const TPackageList& GetKnownPackages() const { return FKnownPackages; }
  std::vector<QString> GetKnownPackageDescriptions() const;
  // Filled by hosts that load packages by themselves.
  TPackageList& GetDynamicallyLoadedPackages() { return FDynamicallyLoadedPackages; }
  TPackageList& GetDisabledPackages() { return FDisabledPackages; }

  const TPackageLoadErrorCallback& GetErrorCallback() const { return FErrorCallback; }
  void SetErrorCallback(TPackageLoadErrorCallback callback) { FErrorCallback = std::move(callback); }

 private:
  void AddKnownPackages(const TPackageList& packages);
  bool IsNameLoaded(const QString& file) const;
  Platform::TModule LoadFile(const QString& file, IPackageLoadContext& context);
  void Report(TPackageErrorReason reason, const QString& packageName, const QString& error = {}) const;

  TPackageList FKnownPackages, FDisabledPackages, FDynamicallyLoadedPackages;
  std::map<Platform::TModule, bool> FOpened;  // and whether they had something to register
  TPackageLoadErrorCallback FErrorCallback;
};

TCorePackageLoaderService& CorePackageLoaderService();

}  // namespace Tarvo
