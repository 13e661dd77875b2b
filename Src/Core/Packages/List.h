#pragma once

#include <vector>

#include "Utils/StringList.h"

namespace Tarvo {

// The full path of a plug-in or action package. A name that does not begin at the root is meant below the
// folder of the running program.
QString ExpandPackagePath(const QString& file);

// The plug-ins (.bpl) and action packages (.pkg, .pkgx) that this installation knows, which of them the user
// has disabled, and which action packages the user has removed. It is empty until it is loaded, and nothing
// is kept before it is saved.
//
// A package is looked up by its path, or by its bare file name in whatever folder it is. A name that ends in
// .pkg finds the encrypted form (.pkgx) as well.
class TKQPackagesList {
 public:
  void Load();  // adds to what there is
  // Raises at the end when a name cannot be stored.
  void Save() const;

  qsizetype GetCount() const { return qsizetype(FKnownPackages.size()); }
  const QString& GetPackageFile(qsizetype index) const { return FKnownPackages[size_t(index)].File; }
  const QString& GetPackageDescription(qsizetype index) const {
    return FKnownPackages[size_t(index)].Description;
  }
  bool GetPackageEnabled(qsizetype index) const;
  qsizetype KnownPackageIndex(const QString& file) const;  // -1 when it is not known
  bool IsKnownPackage(const QString& file) const { return KnownPackageIndex(file) >= 0; }
  bool IsPackageEnabled(const QString& file) const;

  // Takes back that the package was removed.
  void AddPackage(const QString& file, const QString& description, bool enabled);
  void EnablePackage(const QString& file);  // adds it when it is not known
  void DisablePackage(const QString& file);
  void DeletePackage(qsizetype index);  // an action package counts as removed from then on
  void ForgetPackage(qsizetype index);  // it comes back with its file
  void Clear();                         // deletes all of them

  // An action package that the user has removed is not found again in the folder that it stands in.
  bool IsRemovedActionDefPackage(const QString& file) const;
  void AddRemovedActionDefPackage(const QString& file);

 private:
  struct TKnownPackage {
    QString File, Description;
  };

  std::vector<TKnownPackage> FKnownPackages;
  std::vector<QString> FDisabledPackages, FRemovedActionDefPackages;  // names without a folder
};

// Whether it is the file of an action package, by its ending.
bool IsActionPackage(const QString& file);

}  // namespace Tarvo
