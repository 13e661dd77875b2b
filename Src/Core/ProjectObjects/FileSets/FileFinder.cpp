#include "ProjectObjects/FileSets/FileFinder.h"

#include <algorithm>

#include "Utils/Path.h"

namespace Tarvo {

void TFileFinder::Find(const QString& folder) {
  if (FIsStopped()) return;
  Platform::TFolderReader reader(folder);
  const auto identity = reader.GetIdentity();
  if (std::ranges::find(FPath, identity) != FPath.end()) return;
  FPath.push_back(identity);
  std::vector<QString> folders, names;
  while (reader.Next() && !FIsStopped()) {
    const QString name = reader.GetName();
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
