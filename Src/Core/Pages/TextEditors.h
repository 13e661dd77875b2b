// What buttons of property pages open, and the names that drop-down lists offer.
//
//   Text("ProjectDir").Button(SelectFolder("Select the working folder"));
//   List("Rules").Add("Files...", OpenFiles("Assemblies (*.dll)|*.dll")).Add("Folder...", SelectFolder());
//   DropDown("OverrideVariable").Names(VariableNames).OrNone();
#pragma once

#include "Pages/Dialogs.h"
#include "Pages/PageControl.h"

namespace Tarvo {

class IStringExpand;

inline constexpr char AllFiles[] = "All Files (*.*)|*.*";

TTextEditor OpenFile(const char* filter = AllFiles, const char* title = "Select File");
TTextEditor OpenFiles(const char* filter = AllFiles, const char* title = "Select File");  // a line for each
TTextEditor SaveFile(const char* filter = AllFiles, const char* title = "Select File");
TTextEditor SelectFolder(const char* title = "Select Directory");
TTextEditor AskForText(const char* title, const char* prompt, const char* proposal = "");
TTextEditor EditPath(const TPathList& list);  // a text that is a list of paths or of other items
TTextEditor EditLargeText();                  // in the editor of the IDE, where there is one

TStringList GetUpdatableVariables(const IStringExpand* expander);  // their names; none without an expander
TStringList VariableNames(const TPropertyPage& page);              // the same for what the page edits
TStringList FileSetNames(const TPropertyPage& page);
TNameSource PropertySetNames(const TStringList& types = {});

}  // namespace Tarvo
