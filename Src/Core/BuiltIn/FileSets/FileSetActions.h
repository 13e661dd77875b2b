// File sets: TKQFileSetDefineAction defines and scans one, the others work with its list.
#pragma once

#include <unordered_set>

#include <QFileInfo>

#include "BuiltIn/ObjectActions.h"
#include "Platform/Folder.h"
#include "ProjectObjects/FileSets/FileSet.h"

namespace Tarvo {

class TKQFileSetDefineAction : public TDefineObjectAction {
 public:
  static void Describe(TClass<TKQFileSetDefineAction, TKQAction>& c);
  TKQFileSetDefineAction();
  QString GetFormattedDescription() const override;
  bool ShowInCodeCompleteEx(const QString& typeName, const QString& propertyName) const override;
  void TerminateAction() override;

 protected:
  bool Define() override;

 private:
  std::shared_ptr<TKQFileSetObject> GetFileSet() const {
    return std::static_pointer_cast<TKQFileSetObject>(GetObject());
  }
  void SetFileSet(const std::shared_ptr<TKQFileSetObject>& fileSet) { SetObject(fileSet); }
  TVariant GetFileSetForScripts() const;
  QString GetBaseDirectory() const;
  void SetBaseDirectory(const QString& directory);
  bool IsEnded() const { return IsStopSignalled() || IsTerminated(); }
  void LogFiles();
  void LogOrder();

  bool FFailIfNoFiles = false, FIncludeDateSizeInLog = true;
};

class TFileSetBaseAction : public TObjectAction<TKQFileSetObject> {
 public:
  static void Describe(TClass<TFileSetBaseAction, TKQAction>& c);
  QString GetFormattedDescription() const override;

 protected:
  virtual bool DoFileSetOperation(TKQFileSetObject& fileSet) = 0;
  bool Execute() override;
};

class TKQFileSetToVariableAction : public TFileSetBaseAction {
 public:
  static void Describe(TClass<TKQFileSetToVariableAction, TFileSetBaseAction>& c);
  QString GetFormattedDescription() const override;

 protected:
  bool DoFileSetOperation(TKQFileSetObject& fileSet) override;

 private:
  QString FKQVariable, FSeparatorChar;
  TFileSetQuoteType FQuoteType = TFileSetQuoteType::qtDouble;
  TFileSetSepType FSeparatorType = TFileSetSepType::spCRLF;
  bool FUseDefaultQuote = false, FUseDefaultSeparator = false;
};

class TKQFileSetLogFilesAction : public TFileSetBaseAction {
 public:
  static void Describe(TClass<TKQFileSetLogFilesAction, TFileSetBaseAction>& c);

 protected:
  bool DoFileSetOperation(TKQFileSetObject& fileSet) override;
};

class TKQFileSetRefreshAction : public TFileSetBaseAction {
 public:
  static void Describe(TClass<TKQFileSetRefreshAction, TFileSetBaseAction>& c);

 protected:
  bool DoFileSetOperation(TKQFileSetObject& fileSet) override;
};

// Deletes what the list has, as it was last scanned. A link goes itself, never what it leads to. Everything
// is deleted in an open folder, since somebody could exchange those on a path.
class TKQFileSetDeleteAction : public TFileSetBaseAction {
 public:
  static void Describe(TClass<TKQFileSetDeleteAction, TFileSetBaseAction>& c);

 protected:
  bool DoFileSetOperation(TKQFileSetObject& fileSet) override;

 private:
  std::unordered_set<QString> FindMissing(const std::vector<TFileRec>& files);
  bool HasGoneWithFolder(const QFileInfo& file) const;
  // These answer why something is still there; an empty text when it is gone.
  QString Delete(const Platform::TFolderReader& parent, const QFileInfo& file);
  QString DeleteTree(const Platform::TFolderReader& start, const QByteArray& folder);  // what is in it
  QString DeleteFiles(const Platform::TFolderReader& start, const QByteArray& folder,
                      std::vector<QByteArray>& folders);
  QString RemoveFolder(const Platform::TFolderReader& parent, const QByteArray& name);
  void LogDeletion(const QString& text) {
    if (FLogEachFileDelete) LogInfo(text);
  }

  bool FIgnoreDeleteFailures = false, FLogEachFileDelete = false, FPurgeFolders = false;
  int FDeletedCount = 0;
  std::unordered_set<QString> FPurgedFolders;
};

}  // namespace Tarvo
