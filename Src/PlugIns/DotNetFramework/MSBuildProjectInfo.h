#pragma once

#include "Scripting/DotNet/Runtime.h"
#include "Utils/StringList.h"

namespace Tarvo {

// What a project of MSBuild contains, for pages that offer it. All of it raises an EException when there is
// no such project, or nothing here that can open it.
class TMSBuildProjectInfo {
 public:
  TMSBuildProjectInfo(const QString& frameworkVersion, const QString& projectPath);

  TStringList GetTargetNames(bool includeImported) const;
  TStringList GetPropertyNames(bool includeImported) const;
  QString GetDefaultTargets() const;  // separated by semicolons

  static QString GetMSBuildDir(const QString& frameworkVersion);  // empty when that is not installed

 private:
  TStringList GetNames(QStringView method, bool includeImported) const;

  std::shared_ptr<IManagedObject> FProject;
};

}  // namespace Tarvo
