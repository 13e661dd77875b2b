#include "PlugIns/DotNetFramework/MSBuildProjectInfo.h"

#include <QFileInfo>

#include "Scripting/DotNet/AssemblyCache.h"
#include "Scripting/DotNet/FrameWorks.h"
#include "Utils/Path.h"

namespace Tarvo {

TMSBuildProjectInfo::TMSBuildProjectInfo(const QString& frameworkVersion, const QString& projectPath) {
  const QString path = ToHostPath(projectPath);
  if (!QFileInfo::exists(path)) throw EException(u"File not found at project path."_s);
  FProject = CoreAssemblyCache()
                 .LoadAssembly(u"Kelquin.MSBuild.Tasks.dll"_s)
                 ->CreateInstance(u"Kelquin.ProjectHelper.ProjectHelper"_s);
  TVariant folder = GetMSBuildDir(frameworkVersion), project = path;
  FProject->Invoke(u"Initialise", {&folder, 1});
  FProject->Invoke(u"Load", {&project, 1});
}

QString TMSBuildProjectInfo::GetMSBuildDir(const QString& frameworkVersion) {
  const auto frameWork = DotNetFrameWorkInfoService().GetFrameWorkByVersion(frameworkVersion);
  if (!frameWork) return {};
  const QString tool = frameWork->GetToolPath(u"msbuild.exe"_s, TKQDotNetToolType::ttFramework,
                                              TKQDotNetArchitectureVer::ta32);
  if (tool.isEmpty()) throw EException(u"Could not get Framework path for version "_s + frameworkVersion);
  return ExtractFilePath(tool);
}

TStringList TMSBuildProjectInfo::GetNames(QStringView method, bool includeImported) const {
  TVariant argument = includeImported;
  const TVariant array = FProject->Invoke(method, {&argument, 1});
  TStringList names;
  for (const TVariant& name : array.ToArray()) names.push_back(name.ToText());
  return names;
}

TStringList TMSBuildProjectInfo::GetTargetNames(bool includeImported) const {
  return GetNames(u"GetTargetNames", includeImported);
}

TStringList TMSBuildProjectInfo::GetPropertyNames(bool includeImported) const {
  return GetNames(u"GetPropertyNames", includeImported);
}

QString TMSBuildProjectInfo::GetDefaultTargets() const {
  return FProject->Invoke(u"DefaultTargets", {}).ToText();
}

}  // namespace Tarvo
