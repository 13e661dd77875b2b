// Looks for files by their names, folder by folder.
#pragma once

#include <stop_token>
#include <vector>

#include "Platform/Folder.h"
#include "ProjectObjects/FileSetRules.h"
#include "Utils/StringList.h"

namespace Tarvo {

// Adds the files of a folder whose names match, in the order of their names. Links that lead back up end
// there.
class TFileFinder {
 public:
  struct TRules {
    bool Recurse = false, RecurseHidden = false;
  };
  TFileFinder(const QString& mask, const TRules& rules, TStringList& files, std::stop_token stop = {})
      : FMask(TFileMask::ToInclude(mask)), FRules(rules), FFiles(files), FStop(std::move(stop)) {}

  void Find(const QString& folder);

 private:
  const TFileMask FMask;
  const TRules FRules;
  TStringList& FFiles;
  const std::stop_token FStop;
  std::vector<Platform::TFolderReader::TIdentity> FPath;  // the folders that this one is in
};

}  // namespace Tarvo
