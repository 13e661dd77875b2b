#include "PlugIns/Professional/FileDependencyAction.h"

#include <algorithm>
#include <cmath>

#include <QFileInfo>
#include <QScopeGuard>

#include "Project/Interfaces.h"
#include "ProjectObjects/FileSets/FileFinder.h"
#include "Utils/Files/Files.h"
#include "Utils/Objects/ClassTable.h"
#include "Utils/Path.h"

namespace Tarvo {

namespace {

// What the children depend on is not there; the user may want them to run then.
class EFileNotFoundException : public EException {
 public:
  using EException::EException;
};

const QString LastRun = u"LastRun"_s;

// A long search ends with the run.
void CheckStop(const TKQAction& action) {
  if (action.IsStopSignalled()) throw EException(u"Stop Requested"_s);
}

}  // namespace

void TFileDependencyAction::Describe(TClass<TFileDependencyAction, TKQAction>& c) {
  using T = TFileDependencyAction;
  c.StoredAs("action.file.dependency")
      .Title("File Dependency")
      .HelpPage("Plugins\\FileDependency.html", 5540);
  c.Property("FileNames", &T::FFileNames);
  c.Property("Fail", &T::FFail).Default(false);
  c.Property("RecurseFolders", &T::FRecurseFolders).Default(false);
  c.Property("LogMatches", &T::FLogMatches).Default(true);
  c.Property("MatchMode", &T::FMatchMode).Default(TDateMatchMode::dmLastRun);
  c.Property("StaticDate", &T::FStaticDate, &T::SetStaticDate);
  c.Property("DateFileFolderPath", &T::FDateFileFolderPath);
  c.Property("DateFolderRecurse", &T::FDateFolderRecurse).Default(false);
  c.Property("AllowTolerance", &T::FAllowTolerance).Default(false);
  c.Property("ToleranceLength", &T::FToleranceLength).Default(1);
  c.Property("FailIfFilesNonExistent", &T::FFailIfFilesNonExistent).Default(false);
  c.Property("AllowOverride", &T::FAllowOverride).Default(false);
  c.Property("OverrideVariable", &T::FOverrideVariable).OfType("TVariableName");
  c.Property("ExecuteOnFileNotFound", &T::FExecuteOnFileNotFound).Default(false);
}

void TFileDependencyAction::SetStaticDate(TDateTime date) {
  FStaticDate = std::isnan(date.Days) ? TDateTime() : date;
}

// Older projects have the number in the form of some locale.
TDateTime TFileDependencyAction::GetLastRunDateTime() const {
  const auto project = GetProject();
  if (!project) return NeverRun;
  QString text = project->GetProjectInfo()->ActionRetrieveValue(GetOriginalActionID(), LastRun);
  double days = 0;
  return TryTextToNumber(text.replace(u',', u'.'), days) ? TDateTime{days} : NeverRun;
}

void TFileDependencyAction::SetLastRunDateTime(TDateTime moment) {
  const auto project = GetProject();
  if (project && moment != GetLastRunDateTime())
    project->GetProjectInfo()->ActionPersistValue(GetOriginalActionID(), LastRun, NumberToText(moment.Days));
}

// The run.

bool TFileDependencyAction::Execute() {
  // What changes while the files are looked at counts next time, and everything does after a stop.
  const TDateTime start = TDateTime::Now();
  const auto end = qScopeGuard([&] {
    if (FMatchMode == TDateMatchMode::dmLastRun && !IsStopSignalled()) SetLastRunDateTime(start);
  });
  FFilesHaveChanged = false;
  if (FAllowOverride) {
    const auto overrides = AskOverrideVariable();
    if (!overrides) return false;
    if (*overrides) return FFilesHaveChanged = true;
  }
  FailWith(u"Error : "_s, [this] {
    try {
      FFilesHaveChanged = FilesHaveChanged();
    } catch (const EFileNotFoundException& error) {
      if (!FExecuteOnFileNotFound) throw;
      LogInfo(error.GetMessage() + u" Executing..."_s);
      FFilesHaveChanged = true;
    }
  });
  return FFilesHaveChanged || !FFail;
}

std::optional<bool> TFileDependencyAction::AskOverrideVariable() {
  if (FOverrideVariable.isEmpty()) {
    LogError(u"Override Variable not specified"_s);
    return {};
  }
  try {
    const bool overrides = GetVariableValue(FOverrideVariable).ToBoolean();
    if (overrides)
      LogSuccess(
          Format(u"Overriding dependency check as variable \"%s\" has value true.", FOverrideVariable));
    return overrides;
  } catch (const std::exception&) {
    LogError(Format(u"Error : The override variable \"%s\" is not a boolean variable.", FOverrideVariable));
    return {};
  }
}

void TFileDependencyAction::GetNextActionSource(TKQNextActionSourceState state, TKQNextAction& next) {
  TKQAction::GetNextActionSource(state, next);
  if (!FFail && !FFilesHaveChanged) next = TKQNextAction::naDelegateToParent;
}

bool TFileDependencyAction::FilesHaveChanged() {
  QString names;
  if (!TryExpandExpression(u"File and Directory List"_s, FFileNames, names, true))
    throw EException(u"File and directory list could not be expanded."_s);
  bool isMissing = false;
  const TStringList files = ExpandPathNames(names, FRecurseFolders, isMissing);
  if (isMissing && FFailIfFilesNonExistent)
    throw EException(u"Failing because some files could not be found."_s);
  if (files.empty()) throw EException(u"No files were found."_s);

  const TDateTime reference = MatchDateTime();
  bool isAnyNewer = false;
  for (const QString& file : files) {
    CheckStop(*this);
    if (TFileInfo::GetFileDateTime(file) <= reference) continue;
    isAnyNewer = true;
    if (!FLogMatches) break;
    LogSuccess(Format(u"File %s is newer than dependency.", file));
  }
  if (isAnyNewer)
    LogSuccess(u"Some files are newer than dependency."_s);
  else
    LogError(u"No files are newer than dependency"_s);
  return isAnyNewer;
}

TDateTime TFileDependencyAction::MatchDateTime() {
  TDateTime reference;
  if (FMatchMode == TDateMatchMode::dmStatic) {
    reference = FStaticDate;
    LogInfo(u"Using static comparison timestamp : "_s + DateTimeToText(reference));
  } else if (FMatchMode == TDateMatchMode::dmLastRun) {
    reference = GetLastRunDateTime();
    LogInfo(u"Comparing file dates to last run : "_s + DateTimeToText(reference));
  } else {
    reference = FileFolderDateTime();
  }
  if (FAllowTolerance) reference.Days += FToleranceLength / 1440.0;
  return reference;
}

TDateTime TFileDependencyAction::FileFolderDateTime() {
  QString path;
  if (!TryExpandExpression(u"Filespec for dependency"_s, FDateFileFolderPath, path, true))
    throw EException(
        Format(u"The filespec to use for dependency timestamp (%s) was invalid.", FDateFileFolderPath));
  bool isMissing = false;
  const TStringList files = ExpandPathNames(path, FDateFolderRecurse, isMissing);
  if (files.empty()) throw EFileNotFoundException(Format(u"No files were found to match %s.", path));

  const bool wantsNewest = FMatchMode == TDateMatchMode::dmFileFolderNewest;
  TDateTime best;
  QString name;
  for (const QString& file : files) {
    CheckStop(*this);
    const TDateTime moment = TFileInfo::GetFileDateTime(file);
    if (moment.Days == 0 || (best.Days != 0 && (wantsNewest ? moment <= best : moment >= best))) continue;
    best = moment;
    name = file;
  }
  LogInfo((wantsNewest ? u"Newest comparison file found : "_s : u"Oldest comparison file found : "_s) + name);
  LogInfo(u"File comparison date : "_s + DateTimeToText(best));
  return best;
}

TStringList TFileDependencyAction::ExpandPathNames(const QString& lines, bool recurse, bool& isMissing) {
  const auto isStopped = [this] { return IsStopSignalled(); };
  TStringList files;
  for (const QString& line : TStringList::FromText(lines)) {
    CheckStop(*this);
    if (Trim(line).isEmpty()) continue;
    const QString path = ToHostPath(line);
    const QFileInfo file(path);
    if (file.isDir() && !path.contains(u'*')) {
      TFileFinder(u"*.*"_s, {.Recurse = recurse}, files, isStopped).Find(path);
    } else if (path.contains(u'*')) {
      const QString folder = ExtractFilePath(path);
      TFileFinder(ExtractFileName(path), {.Recurse = recurse}, files, isStopped)
          .Find(folder.isEmpty() ? u"."_s : folder);
    } else if (file.exists()) {
      files.push_back(line);
    } else {
      LogError(u"File not found : "_s + line);
      isMissing = true;
    }
  }
  CheckStop(*this);
  return files;
}

}  // namespace Tarvo
