#include "ProjectObjects/FileSets/FileFinder.h"

#include <algorithm>
#include <cerrno>

#include "Actions/Interfaces.h"
#include "Utils/Path.h"

namespace Tarvo {

void WarnOfFolder(IKQActionInternal& action, const QString& folder, const QString& error) {
  action.SendMessage(Format(u"The folder %s cannot be read : %s", folder, error), TStatusTag::Warning);
}

void TFileFinder::Find(const QString& folder) {
  if (FIsStopped()) return;
  if (IsWindowsPath(folder)) return WarnOfFolder(FAction, folder, qt_error_string(ENOENT));
  Platform::TFolderReader reader(folder);
  if (const QString error = reader.GetError(); !error.isEmpty()) WarnOfFolder(FAction, folder, error);
  const auto identity = reader.GetIdentity();
  if (std::ranges::find(FPath, identity) != FPath.end()) return;
  FPath.push_back(identity);
  std::vector<QString> folders, names;
  while (reader.Next() && !FIsStopped()) {
    const QString name = reader.GetName();
    if (const QString error = GetNameError(name); !error.isEmpty()) {
      WarnOfFolder(FAction, folder, error);
      continue;
    }
    if (!reader.IsFolder() && FMask.Matches(name)) names.push_back(name);
    if (reader.IsFolder() && (FRules.RecurseHidden || !name.startsWith(u'.'))) folders.push_back(name);
  }
  std::ranges::sort(names);
  std::ranges::sort(folders);
  const QString start = IncludeTrailingPathDelimiter(folder);
  for (const QString& name : names) FFiles.push_back(start + name);
  if (FRules.Recurse)
    for (const QString& name : folders) Find(start + name);
  FPath.pop_back();
}

}  // namespace Tarvo
