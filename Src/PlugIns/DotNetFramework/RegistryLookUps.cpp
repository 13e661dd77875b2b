#include "PlugIns/DotNetFramework/RegistryLookUps.h"

#include "Scripting/DotNet/FrameWorks.h"
#include "Utils/Exceptions.h"
#include "Utils/ForHosts/MiniReg.h"
#include "Utils/Path.h"
#include "Utils/Strings.h"

namespace Tarvo {

namespace {

QString ToHex(int number) { return QString::number(uint(number), 16).toUpper(); }

// A text of a type library. Versions are registered in hexadecimal digits, but not by all programs.
QString ReadTypLib(const QString& guid, int majorVersion, int minorVersion, const QString& path) {
  const QString hexadecimal = ToHex(majorVersion) + u'.' + ToHex(minorVersion);
  const QString decimal = QString::number(majorVersion) + u'.' + QString::number(minorVersion);
  QString text;
  for (const QString& version : {hexadecimal, decimal}) {
    const QString key = u"TypeLib\\"_s + guid + u'\\' + version + u'\\' + path;
    if (RegGetString(TRegistryRoot::ClassesRoot, key, text)) break;
  }
  return text;
}

}  // namespace

QString FindTypLib(const QString& guid, int majorVersion, int minorVersion, int localeID) {
  return ReadTypLib(guid, majorVersion, minorVersion, ToHex(localeID) + u"\\win32\\"_s);
}

QString FindPrimaryInterop(const QString& guid, int majorVersion, int minorVersion) {
  return ReadTypLib(guid, majorVersion, minorVersion, u"PrimaryInteropAssemblyName"_s);
}

// Mono's cache stands beside its frameworks.
QString GetGACFolder() {
  QString folder;
  if (RegGetString(TRegistryRoot::LocalMachine, u"Software\\Microsoft\\Fusion\\CacheLocation"_s, folder) &&
      !folder.isEmpty())
    return folder;
  try {
    const auto frameWork = DotNetFrameWorkInfoService().GetFrameWork(0);
    if (!frameWork) return {};
    folder = TPathUtils::GetParentDir(frameWork->GetFrameWorkLocation()) + u"gac/"_s;
  } catch (const EException&) {
    return {};
  }
  return TPathUtils::DirectoryExists(folder) ? folder : QString();
}

QString FindAssemblyKeyFolder(const QString& path) {
  const qsizetype separator = std::max(path.lastIndexOf(u'\\'), path.lastIndexOf(u'/'));
  if (separator < 0) return {};
  const QString name = path.mid(separator + 1);
  if (name == u"primary interop assemblies")
    return ExtractFileDrive(TPathUtils::GetSysDirectory()) +
           u"\\Program Files\\Microsoft.NET\\Primary Interop Assemblies\\"_s;
  QString folder;
  RegGetString(TRegistryRoot::LocalMachine,
               u"SOFTWARE\\Microsoft\\.NETFramework\\AssemblyFolders\\"_s + name + u'\\', folder);
  return folder;
}

QString FindAssemblyPath(const QString& fileName, TRegistryRoot root, const QString& key) {
  QString names;
  RegEnumKeys(root, key, names);
  for (QString name : TStringList::FromText(names)) {
    name.replace(u'|', u'\\');
    if (SameLetters(name, fileName) || UpperLetters(name).endsWith(u'\\' + UpperLetters(fileName)))
      return name;
  }
  return {};
}

QString FindAssemblyPath(const QString& fileName) {
  return FindAssemblyPath(fileName, TRegistryRoot::CurrentUser,
                          u"SOFTWARE\\Microsoft\\Installer\\Assemblies"_s);
}

}  // namespace Tarvo
