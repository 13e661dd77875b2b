// Looks for files by their names, folder by folder.
#pragma once

#include <functional>
#include <vector>

#include "Platform/Folder.h"
#include "ProjectObjects/FileSets/FileSetRules.h"
#include "Utils/StringList.h"

namespace Tarvo {

// Adds the files of a folder whose names match, in the order of their names. Links that lead back up end
// there.
class TFileFinder {
 public:
  struct TRules {
    bool Recurse = false, RecurseHidden = false;
  };
  TFileFinder(const QString& mask, const TRules& rules, TStringList& files, std::function<bool()> isStopped)
      : FMask(TFileMask::ToInclude(mask)), FRules(rules), FFiles(files), FIsStopped(std::move(isStopped)) {}

  void Find(const QString& folder);

 private:
  const TFileMask FMask;
  const TRules FRules;
  TStringList& FFiles;
  const std::function<bool()> FIsStopped;
  std::vector<Platform::TFolderReader::TIdentity> FPath;  // the folders that this one is in
};

}  // namespace Tarvo
