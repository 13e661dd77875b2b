// Actions on the attributes that stand in the source files of assemblies.
#pragma once

#include "Actions/Facets.h"
#include "BuiltIn/PropertySets/PropertySetActions.h"
#include "PlugIns/DotNetFramework/AssemblyInfo.h"

namespace Tarvo {

// Sets attributes in many files. Version numbers can come from a property set.
class TKQAssemblyInfoUpdaterAction : public TKQAction,
                                     public ITarvoAssemblyInfoCallBack,
                                     public IActionRenameVariableReferences {
 public:
  static void Describe(TClass<TKQAssemblyInfoUpdaterAction, TKQAction>& c);
  TKQAssemblyInfoUpdaterAction() { SetCanTerminate(true); }
  QString GetFormattedDescription() const override;
  void RenameVariableReference(const TStringList& names) override;

  void OnProcessFile(const QString& fileName, TTarvoAssemblyInfo& updater) override;
  void AssemblyInfoProcessMessage(const QString& text) override { LogInfo(text); }
  void AssemblyInfoProcessEntry(const QString& fileName, const QString& entryName,
                                QString& entryValue) override;

 protected:
  bool Execute() override;
  bool Validate(TKQActionValidationError& errors) override;

 private:
  void FindFiles(TStringList& files);
  void AddAttributes(TTarvoAssemblyInfo& updater);
  bool IsFromPropertySet(const QString& name);
  void AddVersions(TTarvoAssemblyInfo& updater);

  TStringList FSelection, FAttributes;
  bool FBackupFiles = true, FRecurse = false, FFullyQualifyPropSet = false, FUpdateOnly = false;
  bool FUpdateAssemblyVersion = false, FUpdateAssemblyFileVersion = false;
  QString FPropertySetForVersion;
};

// Gives a property set the version numbers and texts of a file.
class TAssemblyInfoToPropSetAction : public TPropertySetBaseAction, public ITarvoAssemblyInfoCallBack {
 public:
  static void Describe(TClass<TAssemblyInfoToPropSetAction, TPropertySetBaseAction>& c);
  QString GetFormattedDescription() const override;

  void OnProcessFile(const QString&, TTarvoAssemblyInfo&) override {}
  void AssemblyInfoProcessMessage(const QString& text) override { LogInfo(text); }
  void AssemblyInfoProcessEntry(const QString& fileName, const QString& entryName,
                                QString& entryValue) override;

 protected:
  bool DoPropertySetOperation(TKQPropertySetObject& set) override;

 private:
  void ReadVersion(const QString& attribute, const QString& prefix, const QString& value);
  void Assign(TKQPropertySetObject& set);

  QString FAssemblyInfoPath;
  bool FFailIncompleteVersion = true, FFailNoProperties = true;
  std::vector<std::pair<QString, QString>> FFound;  // of the run
};

void RegisterAssemblyInfoActions();

}  // namespace Tarvo
