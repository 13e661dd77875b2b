#include "Pages/FileLists.h"

#include "Utils/Path.h"

namespace Tarvo {

namespace {

// Several names become one text with commas; so does one that holds a comma.
TTextEditor ChooseAsCommaText() {
  return [choose = OpenFiles(AllFiles, "Select Files")](const TPropertyPage& page,
                                                        const QString& text) -> std::optional<QString> {
    const auto files = choose(page, text);
    if (!files) return std::nullopt;
    const TStringList names = TStringList::FromText(*files);
    return names.size() == 1 && !files->contains(u',') ? names.front() : names.GetDelimitedText();
  };
}

}  // namespace

TFileListEditor::TFileListEditor(const char* title) : TPropertyPage(title) {
  Value("Files", QString());
  Value("NewFiles", QString());
  const auto add = [this](const TPropertyPage&, const QString& names) {
    Add(names);
    return QString();
  };
  Text("NewFiles", "New files").Button(ChooseAsCommaText()).Button(add, "+", "Add File To List");
  Lines("Files", "Files");
}

void TFileListEditor::Add(const QString& names) {
  TStringList added = TStringList::FromText(names);
  if (names.contains(u',')) added.SetDelimitedText(names);
  TStringList files = TStringList::FromText(GetText("Files"));
  files.insert(files.end(), added.begin(), added.end());
  SetValue("Files", files.GetText());
}

TFilesAndDirListFrame::TFilesAndDirListFrame(const TFilesAndDirList& list) : TPropertyPage("Unknown") {
  Value("Files", QString());
  Heading(list.Heading);
  TPageControl& files = List("Files", "").Accepts([this](QString& name) { return CheckFileName(name); });
  if (list.AllowFiles && list.FileMultiSel) files.Add("Files...", OpenFiles(list.FileSpec));
  if (list.AllowFiles && !list.FileMultiSel) files.Add("File...", OpenFile(list.FileSpec));
  if (list.AllowFolders) {
    files.Add("Folder...",
              [choose = SelectFolder("Select a folder"), mask = QString::fromUtf8(list.DefFolderWld)](
                  const TPropertyPage& page, const QString& text) {
                auto folder = choose(page, text);
                if (folder) folder = IncludeTrailingPathDelimiter(*folder) + mask;
                return folder;
              });
  }
  if (list.AllowOther) files.Add("Other...", AskForText("Other Filespec", "Filespec:", list.DefOtherWld));
}

}  // namespace Tarvo
