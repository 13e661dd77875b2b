#include "PlugIns/DotNetFramework/ResGenAction.h"

#include "Actions/ValidationErrors.h"
#include "PlugIns/DotNetFramework/BasePages.h"
#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQResGenAction::Describe(TClass<TKQResGenAction, TKQDotNetAction>& c) {
  using T = TKQResGenAction;
  c.StoredAs("action.dotnet.resgen")
      .Title("Resource Compiler [ResGen]")
      .Help("Compiles resource files, by resgen.");
  c.HelpPage("Plugins\\DotNetResGen.html", 2890);
  c.Property("InputFiles", &T::FInputFiles);
  c.Property("OutputFile", &T::FOutputFile);
  c.Property("TypeFile", &T::FTypeFile).Help("Kept for older projects, without effect");
  c.Property("CreateClassFile", &T::FCreateClassFile).Default(false);
  c.Property("ClassLanguage", &T::FClassLanguage);
  c.Property("IsPublicClass", &T::FIsPublicClass).Default(false);
  c.Property("Namespace", &T::FNamespace);
  c.Property("StrongClassName", &T::FStrongClassName);
  c.Property("ClassFileName", &T::FClassFileName);
  c.Property("TypeAssemblyFileName", &T::FTypeAssemblyFileName);
  c.Property("WorkingDirectory", &T::FWorkingDirectory);
}

QString TKQResGenAction::GetFormattedDescription() const {
  if (FInputFiles.empty()) return GetActionName();
  if (FInputFiles.size() == 1) return DescribeWith(FInputFiles.front());
  return DescribeWith(u"Input Files: "_s + QString::number(FInputFiles.size()));
}

bool TKQResGenAction::Validate(TKQActionValidationError& errors) {
  const bool result = TKQDotNetAction::Validate(errors);
  if (FCreateClassFile && FInputFiles.size() > 1) {
    errors.AddError(u"Input Files"_s,
                    u"Creating Strongly-Typed Class Files is only allowed with a single input file"_s);
    return false;
  }
  return CheckIsSet(errors, FInputFiles.GetText(), u"Input files"_s,
                    u"The input file(s) need to be specified"_s) &&
         result;
}

bool TKQResGenAction::GetCommandLine(TCommandLine& line) {
  line.SetDefValueSep({});
  if (FCreateClassFile) {
    QString value = FClassLanguage;
    for (const QString& part :
         {ExpandOrFail(u"Namespace"_s, FNamespace), ExpandOrFail(u"Class"_s, FStrongClassName),
          ExpandPath(u"Class Filename"_s, FClassFileName)})
      if (!part.isEmpty()) value += u',' + part;
    line.AddArgument(u"/str:"_s, value);
  }
  AddSwitches(line, {{FIsPublicClass, u"/publicClass"_s}});
  const QString types = ExpandPath(u"Type Assembly File Name"_s, FTypeAssemblyFileName);
  if (!types.isEmpty()) line.AddArgument({}, u"/r:"_s + types, TQuoted::qtDouble);
  if (!FInputFiles.empty()) AddFiles(line);
  return true;
}

void TKQResGenAction::AddFiles(TCommandLine& line) {
  const auto expand = [this](const QString& file) { return ExpandPath(u"InputFiles"_s, file, true); };
  const QString version = GetSDKVersion();
  const bool isOld = version == u"v1.0" || version == u"v1.1";
  if (FInputFiles.size() > 1 && !isOld) {
    line.AddArgument(u"/compile"_s);
    for (const QString& file : FInputFiles) line.AddArgument({}, expand(file));
    return;
  }
  if (FInputFiles.size() > 1)
    LogWarning(Format(u"The .NET SDK %s compiles one file at a time. These are left out: %s", version,
                      TStringList(FInputFiles.begin() + 1, FInputFiles.end()).Join(u", ")));
  line.AddArgument({}, expand(FInputFiles.front()), TQuoted::qtDouble);
  AddIfSet(line, {}, ExpandPath(u"OutputFile"_s, FOutputFile));
}

QString TKQResGenAction::GetStartingDir(const QString&) {
  return ExpandPath(u"WorkingDirectory"_s, FWorkingDirectory);
}

// Pages

namespace {

constexpr char ResourceFiles[] =
    "Compatible Files (*.txt *.resources *.resx)|*.txt;*.resources;*.resx|All Files|*.*";

class TResGenFrame : public TDotNetToolBaseFrame {
 public:
  TResGenFrame() : TDotNetToolBaseFrame("Resources") {
    Heading("Resources");
    Text("WorkingDirectory", "Working directory").Button(SelectFolder());
    Text("OutputFile", "Output file")
        .Hint("Ignored if using multiple input files")
        .Button(SaveFile("Resources (*.resources)|*.resources|ResX Files (*.resx)|*.resx|"
                         "Text Files (*.txt)|*.txt|All Files (*.*)|*.*"));
    Text("TypeAssemblyFileName", "Type assembly").Button(OpenFile("Assemblies|*.dll;*.exe|All Files|*.*"));
    CheckBox("CreateClassFile", "Create a strongly-typed resource class file").OnChange([this] {
      if (GetText("ClassLanguage").isEmpty()) SetValue("ClassLanguage", u"C#"_s);
    });
    DropDown("ClassLanguage", "Language").Choices({"C#", "VisualBasic"}).EnabledWhen("CreateClassFile");
    CheckBox("IsPublicClass", "Public Class").EnabledWhen("CreateClassFile");
    Text("Namespace", "Namespace").EnabledWhen("CreateClassFile");
    Text("StrongClassName", "Class").EnabledWhen("CreateClassFile");
    Text("ClassFileName", "File").Button(SaveFile(ResourceFiles)).EnabledWhen("CreateClassFile");
  }
};

class TResGenInputFrame : public TPropertyPage {
 public:
  TResGenInputFrame() : TPropertyPage("Input Files") {
    Heading("Input files");
    Note("Multiple input file support only available when using SDK versions above 2.0.");
    Entry("InputFiles", "Input file").Button(OpenFile(ResourceFiles));
    List("InputFiles", "Input files").Add("Add...", OpenFiles(ResourceFiles));
    Button("Clear", [this] { SetValue("InputFiles", QString()); });
  }

  // What was typed without being added counts as well.
  void WriteActionData(TKQAction& action) override {
    if (const QString typed = GetText("NewInputFiles"); !typed.isEmpty()) {
      TStringList files = TStringList::FromText(GetText("InputFiles"));
      files.push_back(typed);
      SetValue("InputFiles", files.GetText());
      SetValue("NewInputFiles", QString());
    }
    TPropertyPage::WriteActionData(action);
  }
};

}  // namespace

void RegisterResGen() { RegisterTool<TKQResGenAction, TResGenFrame, TResGenInputFrame>(); }

}  // namespace Tarvo
