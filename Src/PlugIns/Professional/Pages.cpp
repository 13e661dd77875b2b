#include "PlugIns/Professional/Pages.h"

#include "Pages/PropertyPage.h"
#include "PlugIns/Professional/EncryptPackageAction.h"
#include "PlugIns/Professional/FileDependencyAction.h"
#include "PlugIns/Professional/SpellCheckAction.h"

namespace Tarvo {

namespace {

constexpr char TextFiles[] = "Text Files (*.txt)|*.txt|All Files|*.*";

class TKitforgeEncryptPkgFrame : public TPropertyPage {
 public:
  TKitforgeEncryptPkgFrame() : TPropertyPage("Export Options") {
    Heading("Export options");
    Text("ActionPackageFile", "Kelquin ActionPackage file").Button(OpenFile("ActionPackages (*.pkg)|*.pkg"));
    Text("OutputEncryptedFile", "Encrypted output file")
        .Button(SaveFile("Encrypted ActionPackages (*.pkgx)|*.pkgx"));
    Password("PWDCookie");
  }
};

class TDependencyFileFrame : public TPropertyPage {
 public:
  TDependencyFileFrame() : TPropertyPage("Files to check") {
    Heading("Files and folders to check");
    Lines("FileNames", "Files and folders")
        .Hint(
            "(Put each name on a new line. Names can be files or folders, and file names can include "
            "wildcards.)")
        .Add("Add...", OpenFile(AllFiles, "Add New File"));
    Heading("Behaviour");
    Radio("Fail", true, "Action fails if no files or folders are newer than the specified date");
    Radio("Fail", false,
          "Don't execute child actions if no files or folders are newer than the specified date");
    Heading("Options");
    CheckBox("RecurseFolders", "Recurse into subdirectories");
    CheckBox("LogMatches", "Log the names of files which are newer than the specified date/time");
    CheckBox("FailIfFilesNonExistent", "Fail if one or more files do not exist");
  }
};

class TDependencyDateFrame : public TPropertyPage {
 public:
  TDependencyDateFrame() : TPropertyPage("Date to compare") {
    using enum TDateMatchMode;
    Radio("MatchMode", dmStatic, "Use specific date:");
    Date("StaticDate", "Date").EnabledWhen("MatchMode", dmStatic);
    Time("StaticDate", "Time").EnabledWhen("MatchMode", dmStatic);

    Radio("MatchMode", dmLastRun, "Use date and time that action was last executed");
    Value<TFileDependencyAction>(
        "LastRun", [](const TFileDependencyAction& action) { return action.GetLastRunDateTime(); },
        [](TFileDependencyAction& action, const TVariant& value) {
          action.SetLastRunDateTime(value.ToDateTime());
        });
    FLastRun = &Note("");
    Button("Reset", [this] {
      SetValue("LastRun", TFileDependencyAction::NeverRun);
    }).EnabledWhen("MatchMode", dmLastRun);
    Button("Set to current date and time", [this] {
      SetValue("LastRun", TDateTime::Now());
    }).EnabledWhen("MatchMode", dmLastRun);

    Note("Use date from file, filespec or directory:");
    Radio("MatchMode", dmFileFolderOldest, "Use date of oldest file from selection");
    Radio("MatchMode", dmFileFolderNewest, "Use date of newest file from selection");
    Text("DateFileFolderPath", "File, filespec or directory")
        .Hint("(Use wildcards - ie *.exe - to select multiple files)")
        .Button(OpenFile(AllFiles, "Select File for date comparison"))
        .EnabledWhen("MatchMode", dmFileFolderOldest, dmFileFolderNewest);
    CheckBox("DateFolderRecurse", "Recurse into subdirectories")
        .EnabledWhen("MatchMode", dmFileFolderOldest, dmFileFolderNewest);

    Heading("Options");
    CheckBox("AllowTolerance", "Ignore files/folders with dates less than");
    FTolerance = &Number("ToleranceLength", "").Range(0, 100);
    CheckBox("AllowOverride", "Override and always execute if variable is true:");
    DropDown("OverrideVariable", "").Names(VariableNames).OrNone();
    CheckBox("ExecuteOnFileNotFound", "Always execute if file(s) not found");
  }

 protected:
  void Update() override {
    FLastRun->SetLabel(Format(u"(Currently %s)", DateTimeToText(GetValue("LastRun").ToDateTime())));
    FTolerance->SetUnit(GetValue("ToleranceLength").ToInt64() == 1 ? u"minute after the specified date"_s
                                                                   : u"minutes after the specified date"_s);
  }

 private:
  TPageControl *FLastRun, *FTolerance;
};

class TSpellCheckSourceFrame : public TPropertyPage {
 public:
  TSpellCheckSourceFrame() : TPropertyPage("Source") {
    using enum TSpellCheckSource;
    Radio("Source", scFile, "Text file");
    Text("SourceFile", "").Button(OpenFile(TextFiles)).EnabledWhen("Source", scFile);
    Radio("Source", scFileSet, "FileSet");
    DropDown("SourceFileSet", "").Names(FileSetNames).EnabledWhen("Source", scFileSet);
    Radio("Source", scText, "Text");
    Lines("SourceText", "").Hint("Variables will be expanded").EnabledWhen("Source", scText);
  }
};

class TSpellCheckOptionsFrame : public TPropertyPage {
 public:
  TSpellCheckOptionsFrame() : TPropertyPage("Options") {
    Heading("Words to ignore");
    CheckBox("IgnoreWordsInFile", "Ignore words from text file");
    Text("IgnoreWordsFile", "").Button(OpenFile(TextFiles)).EnabledWhen("IgnoreWordsInFile");
    CheckBox("IgnoreWordsInText", "Ignore specified words");
    Lines("IgnoreWordsText", "").EnabledWhen("IgnoreWordsInText");
    Heading("Options");
    CheckBox("FailIfUnknownWordsFound", "Fail action if unknown words found");
    CheckBox("WriteUnknownWordsToFile", "Write unknown words to file");
    Text("UnknownWordFile", "").Button(SaveFile(TextFiles)).EnabledWhen("WriteUnknownWordsToFile");
    CheckBox("LogUnknownWords", "Log unknown words");
    CheckBox("IgnoreHTML", "Ignore HTML/XML tags");
    CheckBox("IgnoreURL", "Ignore URLs and e-mail addresses");
    CheckBox("IgnoreUppercase", "Ignore fully uppercase words");
    CheckBox("IgnoreNumbers", "Ignore words containing numbers");
  }
};

class TSpellCheckDictionaryFrame : public TPropertyPage {
 public:
  TSpellCheckDictionaryFrame() : TPropertyPage("Dictionaries") {
    Heading("Dictionaries");
    Entry("Dictionaries", "Dictionary")
        .Button(OpenFile("Dictionary Files (*.dic)|*.dic|All Files|*.*"))
        .Hint("Select a dictionary file and then add it to the list of active dictionaries");
    Heading("Active Dictionaries");
    Lines("Dictionaries", "Dictionaries");
  }
};

}  // namespace

void RegisterProfessionalPages() {
  RegisterPages<TKQKitforgeEncryptPkgAction, TKitforgeEncryptPkgFrame>();
  RegisterPages<TFileDependencyAction, TDependencyFileFrame, TDependencyDateFrame>();
  RegisterPages<TKQSpellCheckAction, TSpellCheckSourceFrame, TSpellCheckOptionsFrame,
                TSpellCheckDictionaryFrame>();
}

}  // namespace Tarvo
