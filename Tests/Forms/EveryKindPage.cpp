#include "EveryKindPage.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TSampleAction::Describe(TClass<TSampleAction, TKQAction>& c) {
  using T = TSampleAction;
  c.StoredAs("action.test.sample").Title("Sample");
  c.Property("File", &T::File).Caption("Output file");
  c.Property("Folder", &T::Folder).Caption("Working folder");
  c.Property("Passphrase", &T::Passphrase);
  c.Property("Notes", &T::Notes);
  c.Property("FileSet", &T::FileSet).Caption("File set");
  c.Property("Variable", &T::Variable);
  c.Property("Target", &T::Target);
  c.Property("Culture", &T::Culture);
  c.Property("Files", &T::Files);
  c.Property("Rules", &T::Rules);
  c.Property("Properties", &T::Properties);
  c.Property("Size", &T::Size);
  c.Property("Offset", &T::Offset);
  c.Property("Since", &T::Since);
  c.Property("Fails", &T::Fails);
  c.Property("LimitsSize", &T::LimitsSize);
  c.Property("IsQuiet", &T::IsQuiet);
  c.Property("Mode", &T::Mode);
  c.Property("Level", &T::Level);
  c.Property("Parts", &T::Parts);
}

TEveryKindPage::TEveryKindPage() : TPropertyPage("Every && kind") {
  Heading("Files && directories");
  Text("File").Button(SaveFile("Reports (*.xml)|*.xml")).Required("The output file is required.");
  Text("Folder").Button(SelectFolder("Select the working folder"));
  Text("Target", "Out XSL file (referenced by the xml-stylesheet processing instruction):");
  Entry("Files", "Input file").Button(OpenFile());
  Lines("Files", "Input files").Hint("(Put each file on a new line)").Add("Add file...", OpenFiles());
  Heading("Options");
  CheckBox("LimitsSize", "Fail if image size greater than:");
  Number("Size", "").Range(1, 10000).Unit("MB").EnabledWhen("LimitsSize").Hint("In the image");
  Number("Offset").Range(-5000, 5000);
  CheckBox("IsQuiet",
           "Suppress all output of the tool but for errors, also where it is asked for by the project");
  Password("Passphrase").EnabledWhen("IsQuiet").Hint("Is never shown");
  Radio("Fails", false, "Skip the children");
  Radio("Fails", true, "Fail since:");
  Date("Since", "").EnabledWhen("Fails");
  Time("Since", "").EnabledWhen("Fails");
  Heading("Naming method");
  Radio("Mode", TSampleMode::Names, "Names");
  Radio("Mode", TSampleMode::Numbers, "Numbers");
  Radio("Mode", TSampleMode::Unicode, "Unicode");
  DropDown("Level", "Verbosity:").Choices({"Quiet", "Normal", "Verbose"});
  DropDown("FileSet").Names(FileSetNames).OrNone();
  DropDown("Variable").Names(VariableNames).OrNone();
  ComboBox("Culture").Choices({"de", "en"}).Hint("(Separate several with a comma)");
  CheckList("Parts", "Elements").Choices({"Types", "Methods", "Fields"});
  Heading("Lists");
  Lines("Notes");
  List("Rules")
      .Range(0, 3)
      .Add("Files...", OpenFiles())
      .Add("Folder...", SelectFolder())
      .Add("Other...", AskForText("Other rule", "Filename:", "*.*"));
  Grid("Properties").Titles("Property", "Value").Button(OpenFile()).UniqueNames();
  Button("Reset", [this] { SetValue("Size", 640); });
  Note("Set up burner aliases in Tools->Options menu");
}

}  // namespace Tarvo
