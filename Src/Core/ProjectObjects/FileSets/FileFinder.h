// Looks for files by their names, folder by folder.
#pragma once

#include <functional>
#include <vector>

#include "Platform/Folder.h"
#include "ProjectObjects/FileSets/FileSetRules.h"
#include "Utils/StringList.h"

namespace Tarvo {

class IKQActionInternal;

void WarnOfFolder(IKQActionInternal& action, const QString& folder, const QString& error);

// Adds the files of a folder whose names match, in the order of their names. Links that lead back up end
// there. The action warns of what is left out.
class TFileFinder {
 public:
  struct TRules {
    bool Recurse = false, RecurseHidden = false;
  };
  TFileFinder(const QString& mask, const TRules& rules, TStringList& files, IKQActionInternal& action,
              std::function<bool()> isStopped)
      : FMask(TFileMask::ToInclude(mask)),
        FRules(rules),
        FFiles(files),
        FAction(action),
        FIsStopped(std::move(isStopped)) {}

  void Find(const QString& folder);

 private:
  const TFileMask FMask;
  const TRules FRules;
  TStringList& FFiles;
  IKQActionInternal& FAction;
  const std::function<bool()> FIsStopped;
  std::vector<Platform::TFolderReader::TIdentity> FPath;  // the folders that this one is in
};

}  // namespace Tarvo
