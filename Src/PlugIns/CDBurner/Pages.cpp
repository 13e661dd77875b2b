#include "PlugIns/CDBurner/Pages.h"

#include "Pages/PropertyPage.h"
#include "PlugIns/CDBurner/CreateISOAction.h"
#include "ProjectObjects/FileSelections.h"

namespace Tarvo {

namespace {

constexpr char ISOFiles[] = "ISO Image Files (*.iso)|*.ISO|All Files (*.*)|*.*";

class TCDFileSelectionFrame : public TPropertyPage {
 public:
  TCDFileSelectionFrame() : TPropertyPage("Files") {
    Heading("Files");
    Radio("UseFileSet", true, "Use FileSet");
    DropDown("FileSetName", "").Names(FileSetNames).EnabledWhen("UseFileSet", true);
    Radio("UseFileSet", false, "Specify Files");
    Value<TImageAction>(
        "Lines", [](const TImageAction& action) { return action.GetFileListStr().GetText(); },
        [](TImageAction& action, const TVariant& lines) {
          action.SetFileListStr(TStringList::FromText(lines.ToText()));
        });
    Value("Selected");
    FSelections = &ListBox("Selected", "").EnabledWhen("UseFileSet", false).OnPress([this] { EditList(); });
    Button("Edit List", [this] { EditList(); }).EnabledWhen("UseFileSet", false);
    Heading("File Options");
    CheckBox("FailIfFilesMissing", "Fail if files or folders don't exist");
    CheckBox("ReportFilesAdded", "Report each file or folder added");
    CheckBox("IncludeHiddenFiles", "Include Hidden Files and Directories");
  }

 protected:
  void Update() override {
    TStringList names;
    for (const QString& line : GetLines()) names.push_back(Show(line));
    FSelections->SetNames(names);
  }

 private:
  TStringList GetLines() const { return TStringList::FromText(GetText("Lines")); }

  // People also write the lines by hand.
  static QString Show(const QString& line) {
    try {
      const TFileSelection selection = TFileSelection::FromString(line);
      return selection.GetSelection() + u" -> "_s + selection.Destination;
    } catch (const EException&) {
      return line;
    }
  }

  void EditList() {
    const auto dialogs = FindDialogs();
    if (!dialogs) return;
    try {
      TFileSelectionList selections(GetLines());
      bool showsHidden = IsChecked("IncludeHiddenFiles");
      if (!dialogs->EditFileSelections(selections, showsHidden)) return;
      TStringList lines;
      selections.SaveSelections(lines);
      SetValue("Lines", lines.GetText());
      SetValue("IncludeHiddenFiles", showsHidden);
    } catch (const EException& error) {
      dialogs->ShowMessage({.Text = error.GetMessage(), .Title = PageName(), .Icon = TDialogIcon::Error}, {});
    }
  }

  TPageControl* FSelections;
};

class TCreateISOFrame : public TPropertyPage {
 public:
  TCreateISOFrame() : TPropertyPage("Create ISO Image") {
    Heading("ISO file");
    Text("ISOFile", "ISO file").Button(SaveFile(ISOFiles), "...", "Browse for file");
    Heading("ISO options");
    Text("VolumeLabel", "Volume label");
    CheckBox("JolietFS", "Joliet file system");
    CheckBox("UDFFS", "UDF file system");
    CheckBox("FailIfBigImage", "Fail if image size greater than:");
    Number("MaxImageSize", "").Range(1, 10000).Unit("MB").EnabledWhen("FailIfBigImage");
    CheckBox("PreserveFileDateTime", "Preserve file creation && modification DateTimes");
    Heading("Bootable image file");
    Text("BootImage", "Boot image").Button(OpenFile(), "...", "Browse for file");
  }
};

}  // namespace

void RegisterDiscPages() { RegisterPages<TKQCDCreateISOAction, TCreateISOFrame, TCDFileSelectionFrame>(); }

}  // namespace Tarvo
