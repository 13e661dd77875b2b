// Ready-made pages for lists of files.
#pragma once

#include "Pages/PropertyPage.h"

namespace Tarvo {

// A dialog for a list of files, one for each line:
//
//   TFileListEditor editor;
//   editor.SetValue("Files", text);
//   if (TUIFunctions::EditPage(editor, page)) text = editor.GetText("Files");
class TFileListEditor : public TPropertyPage {
 public:
  explicit TFileListEditor(const char* title = "File List");

 private:
  void Add(const QString& names);
};

// What a list takes, and what its page proposes.
struct TFilesAndDirList {
  const char* Heading = "Exclude Files";
  bool AllowFiles = true, AllowFolders = true, AllowOther = true;
  bool FileMultiSel = true;
  const char* FileSpec = AllFiles;  // the filter of the file dialog
  const char* DefOtherWld = "*.*";
  const char* DefFolderWld = "*.*";  // stands behind each folder
};

// A page with a list of files, folders and other file specs. It reads no property: who shows it sets and gets
// the value "Files".
class TFilesAndDirListFrame : public TPropertyPage {
 public:
  explicit TFilesAndDirListFrame(const TFilesAndDirList& list = {});

 protected:
  virtual bool CheckFileName(QString&) { return true; }  // may refuse or change a name
};

}  // namespace Tarvo
