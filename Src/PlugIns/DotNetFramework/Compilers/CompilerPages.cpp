#include "PlugIns/DotNetFramework/Compilers/CompilerPages.h"

#include "PlugIns/DotNetFramework/Compilers/CompilerEditors.h"
#include "Utils/ForHosts/Unicode.h"

namespace Tarvo {

TTextEditor EditFiles(const char* caption, const char* title, QChar separator, const char* files) {
  return EditPath({.Caption = QString::fromUtf8(caption),
                   .Title = QString::fromUtf8(title),
                   .FileSpec = QString::fromUtf8(files),
                   .Separator = separator,
                   .Options = TKQPathEditOptions::poSelectFile});
}

TCompilerMainFrame::TCompilerMainFrame(const char* filesHint, const char* folderHint, const char* patternHint)
    : TDotNetToolBaseFrame("Files && Directories") {
  Heading("Files and directories");
  Text("ProjectDir", "Project directory").Button(SelectFolder("Select the working folder"));
  Text("Files", "Files to compile").Hint(filesHint).Button(EditFiles("Files to compile", "Files", u';'));
  Text("OutputFile", "Output file").Button(SaveFile());
  DropDown("Target", "Target").Choices({"Executable", "Library", "Module", "Windows Executable"});
  Heading("Search for files");
  Text("RecurseDir", "Sub-directory").Hint(folderHint);
  Text("RecurseFiles", "Files").Hint(patternHint);
}

void TCompilerPage::DebugInformation() {
  DropDown("Debug", "Debug information").Choices({"Debug Off", "Full Debug", "Debug PDB Only"});
}

void TCompilerPage::WarningLevel() {
  DropDown("WarningLevel", "Warning level")
      .Choices({"0 - Turns off emission of all warning messages.", "1 - Displays severe warning messages.",
                "2 - Displays level 1 warnings plus certain, less-severe warnings.",
                "3 - Displays level 2 warnings plus certain, less-severe warnings",
                "4 - Displays all level 3 warnings plus informational warnings."});
}

void TCompilerPage::Warnings() {
  CheckBox("WarnAsError", "Promote warnings to errors");
  Text("SupressWarnings", "Suppress warnings").Hint("Separate multiple warning numbers with a comma");
}

void TCompilerPage::Modules() {
  Text("Modules", "Add modules").Button(EditFiles("Modules to be part of the assembly", "Add Modules"));
}

void TCompilerPage::References() {
  Text("LibLocations", "Location of assemblies")
      .Button(EditPath(
          {.Caption = u"Location of Assemblies"_s, .Title = u"Add Assembly Locations"_s, .Separator = u','}));
  Text("References", "References")
      .Button(EditFiles("Import metadata from files that contain assemblies", "Add References"));
}

void TCompilerPage::Options(const char* mainClassHint) {
  CheckBox("Optimize", "Optimize");
  Text("Defines", "Define preprocessor symbols")
      .Button(EditPath({.Caption = u"Define Preprocessor Symbols"_s,
                        .Title = u"Preprocessor Symbols"_s,
                        .IsFreeText = true}));
  Text("BaseAddress", "Base address").Hint("(decimal, hexadecimal, or octal number - if target is dll)");
  Text("MainClass", "Main class").Hint(mainClassHint);
  CheckBox("NoLogo", "Suppress compiler banner information");
  CheckBox("OutputInUTF8", "Display compiler output using UTF-8 encoding");
}

void TCompilerPage::CodePage() {
  Text("CodePage", "Code page").Button(ChooseCodePage());
  FCodePageName = &Note("");
}

void TCompilerPage::Resources() {
  Text("LinkResources", "Create links to a managed resources").Button(EditResourceList());
  Text("Resources", "Embed .NET Framework resources into the output file").Button(EditResourceList());
}

void TCompilerPage::Update() {
  if (!FCodePageName) return;
  const QString number = GetText("CodePage");
  FCodePageName->SetLabel(number.isEmpty() ? number : TUnicodeUtils::CodePageToString(number.toInt()));
}

}  // namespace Tarvo
