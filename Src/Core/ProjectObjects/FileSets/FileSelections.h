// Files and folders that somebody has picked, each with its place in a target such as a disc.
//
//   const TFileSelectionList selections(TStringList::FromText(action.GetFileList()));
//   for (const TFileSelection& selection : selections.GetSelections()) selection.ProcessSelection(files);
#pragma once

#include <functional>
#include <vector>

#include "Utils/StringList.h"

namespace Tarvo {

// One file, or those files of a folder that have a pattern. Projects and text files hold it as a line:
//
//   "FOLDER","","C:\Data","*.txt","YES","\Docs","NO"
//
// which is the kind, the size, the path, the pattern, whether folders in it count, the destination, and
// whether the pattern is a regular expression.
struct TFileSelection {
  QString Path;
  bool IsFolder = false;
  bool Recurse = false;
  QString Size;  // for people to read
  QString RegExprPattern;
  bool IsRegExpr = false;  // else the pattern has wildcards, as those of file sets
  QString Destination = u"\\"_s;

  static TFileSelection FromString(const QString& line);  // raises unless it is empty or has all fields
  QString AsString() const;

  QString GetRegExprPattern() const;  // the one that counts: none for a file, "*.*" where a folder has none
  QString GetSelection() const { return GenerateSelectionString(Path, GetRegExprPattern()); }
  static QString GenerateSelectionString(const QString& path, const QString& pattern);  // "/data <*.txt>"

  // Adds the files of the folder in the order of their names, those of folders in it after them. Links to
  // folders are not entered. A folder that cannot be read has none; one whose name is not UTF-8 gets a
  // warning.
  static void ProcessFolder(
      TStringList& files, const QString& folder, const QString& pattern, bool recurse, bool isRegExpr,
      bool includeHidden, const std::function<void(const QString& text)>& warn = [](const QString&) {});
  void ProcessSelection(TStringList& files) const;  // hidden ones too; a file only when it exists

  bool operator==(const TFileSelection&) const = default;
};

// Selections in the order of the user. The same folder may be there several times, for other destinations.
class TFileSelectionList {
 public:
  TFileSelectionList() = default;
  explicit TFileSelectionList(const TStringList& lines);
  static TFileSelectionList FromFile(const QString& fileName);

  const std::vector<TFileSelection>& GetSelections() const { return FSelections; }
  qsizetype GetSelectionCount() const { return std::ssize(FSelections); }
  const TFileSelection& GetSelectionAtIndex(qsizetype index) const;  // raises when there is none

  void AddSelection(TFileSelection selection) { FSelections.push_back(std::move(selection)); }
  void SaveSelections(TStringList& lines) const;
  void SaveSelectionsToFile(const QString& fileName) const;

  // The first one by what GetSelection answers and its destination.
  TFileSelection* FindSelection(const QString& name, const QString& destination);  // none when there is none
  bool DoesSelectionExist(const QString& name, const QString& destination) const;
  void DeleteSelection(const QString& name, const QString& destination);

 private:
  std::vector<TFileSelection> FSelections;
};

}  // namespace Tarvo
